// Which drawing of src/device-art shows which device. A photograph may take a drawing's place: the app asks only for the names.

/** By the type numbers of the Crow cloud, and the classes of what PowerManage panels switch. */
export const CROW_DEVICES = {
  49: 'motion',
  50: 'contact',
  54: 'glass-break',
  55: 'camera-outdoor',
  56: 'flood',
  57: 'contact',
  58: 'climate',
  61: 'air-quality',
  65: 'thermometer',
  68: 'smoke',
  70: 'siren',
  83: 'motion-camera',
  87: 'socket',
  89: 'relay',
  153: 'keypad',
  161: 'lock',
  LIGHT: 'light',
  SWITCH: 'socket',
};

/** By the subtypes that PowerManage servers tell, and the models of their panels. */
export const POWERMANAGE_DEVICES = {
  button: ['SINGLE_BUTTON', 'TWO_BUTTON'],
  'camera-outdoor': ['MOTION_OUTDOOR_CAMERA'],
  contact: ['CONTACT', 'CONTACT_4_IN', 'CONTACT_AUX', 'CONTACT_IOS', 'CONTACT_V', 'HW_ZONE_CONNECTED_TO_WL_EXPANDER_IOV', 'MC303_VANISH'],
  'control-panel': ['POWERMASTER_10', 'POWERMASTER_360', 'POWERMASTER_360R'],
  curtain: ['CURTAIN', 'S_OUT_CURTAIN'],
  flood: ['FLOOD', 'FLOOD_PROBE'],
  gas: ['CO', 'GAS'],
  'glass-break': ['GLASS_BREAK', 'GLASS_BREAK_SMART'],
  keyfob: ['BASIC_KEYFOB', 'KEYFOB_ARM_LED'],
  keypad: ['KEYPAD', 'LCD_KEYPAD', 'PROXIMITY_KEYPAD'],
  modem: ['Gsm', 'POWER_LINK'],
  motion: ['FLAT_PIR_SMART', 'MOTION', 'MOTION_DUAL', 'MOTION_V_ANTIMASK'],
  'motion-camera': ['MOTION_CAMERA'],
  'motion-outdoor': ['MOTION_OUTDOOR'],
  relay: ['PGM'],
  shock: ['SHOCK_AUX', 'SHOCK_CONTACT_AUX_ANTIMASK', 'SHOCK_CONTACT_G2', 'SHOCK_CONTACT_G3'],
  siren: ['INDOOR'],
  smoke: ['SMOKE', 'SMOKE_HEAT', 'S_SMOKE_AND_HEAT'],
  tag: ['GENERIC_PROXY_TAG'],
  thermometer: ['TEMPERATURE'],
};
