// New cameras: how they come into a network, and to an owner. The phone of the simulated home is in that network, too.
import type { Clock } from '../clock.ts';
import { refuse, type Call, type Reply } from '../service.ts';
import { ofApp, Refusal, type Answers } from './platform.ts';
import { NETWORKS } from './settings.ts';
import type { Camera, CamerasState } from './state.ts';

/** Milliseconds until a camera that is in a network reaches the platform, and until it has understood the phone's sounds. */
const [CONNECTING, LISTENING] = [4000, 20_000];
/**
 * The keys are sent as introductionName and the texts as introductionContent.
 */
const INTRODUCTIONS = {
  SoftAPModeGuidingStepOneIntroduction: 'Hold the button of the camera for 5 seconds,\nuntil its light blinks green.',
  SoftAPModeResetGuideIntroduction: 'The light is red?',
  SoftAPModeResetOperationIntroduction: 'Hold the button for 10 seconds to reset the camera.',
};
const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180"><rect width="320" height="180" fill="#dbe7f5"/>
<circle cx="160" cy="80" r="52" fill="#fff" stroke="#52606d" stroke-width="4"/><circle cx="160" cy="80" r="30" fill="#14213d"/>
<circle cx="160" cy="118" r="5" fill="#188038"/><rect x="120" y="144" width="80" height="14" rx="7" fill="#52606d"/></svg>`;

/**
 * Both the phone's choice of a hotspot and the test for being near a camera use this name, so they
 * have to agree. For 7A0C1LIV0001 it is 'DAP-7A0C1LIV0001'.
 */
const hotspotOf = (deviceId: string) => `DAP-${deviceId}`;

export function joiningAnswers(state: CamerasState): Answers {
  // Unlike cameraFor, this accepts a camera that nobody has bound yet, as the methods here come
  // before binding.
  const find = (deviceId: unknown): Camera => {
    const camera = state.devices[String(deviceId)];
    if (!camera) throw new Refusal('DV1000', 'The device does not exist');
    return camera;
  };
  return {
    unBindDeviceInfo: ofApp(({ params }) => {
      const camera = find(params['deviceId']);
      const { boundBy, accounts, ability, deviceModel, status, joins } = camera;
      if (boundBy === 'others') throw new Refusal('DV1001', 'The device is bound to another account');
      // A camera that the app has bound but no panel may use yet is still answered, as 'bindByMe',
      // so that setting it up can continue with addPolicy.
      if (boundBy === 'app' && accounts.length) throw new Refusal('DV1003', 'The device is bound to this account');
      return {
        support: !joins?.isUnknown,
        bindStatus: boundBy === 'app' ? 'bindByMe' : 'unbind',
        deviceExist: status === 'offline' ? 'notExist' : 'exist',
        status,
        ability,
        type: '',
        wifiConfigMode: joins?.mode ?? 'LAN',
        wifiTransferMode: '2.4Ghz',
        deviceModel,
        deviceModelName: deviceModel,
        deviceCodeModel: deviceModel,
        catalog: 'IPC',
        brand: 'general',
      };
    }),
    deviceAddingProcessGuideInfoGet: ofApp(({ params, origin }) => {
      // Models without an 'H' in their name get empty lists, not a refusal.
      if (!String(params['deviceModelName']).includes('H')) return { introductions: [], images: [] };
      const introductions = Object.entries(INTRODUCTIONS).map(([introductionName, introductionContent]) => ({ introductionName, introductionContent }));
      return {
        introductions: [{ introductionName: 'SoftAPModeWifiName', introductionContent: 'DAP-XXXX' }, ...introductions],
        images: ['SoftAPModeGuidingStepOneImage', 'SoftAPModeResetImage'].map(imageName => ({ imageName, imageUrl: `${origin}/guide.svg` })),
      };
    }),
    bindDevice: ofApp(({ params }) => {
      const camera = find(params['deviceId']);
      if (camera.boundBy === 'others') throw new Refusal('DV1001', 'The device is bound to another account');
      if (camera.status === 'offline') throw new Refusal('DV1007', 'The device is offline');
      // The code to give depends on the camera: its safety code if its abilities include 'SCCode',
      // else its current password, which modifyDevicePwd and startDevInitByIp can change.
      const code = camera.ability.includes('SCCode') ? camera.safetyCode : camera.password;
      if (params['code'] !== code) throw new Refusal('DV1025', 'The device password is wrong');
      // This gives no panel a right to the camera; addPolicy does that, and it demands this
      // binding first.
      camera.boundBy = 'app';
    }),
  };
}

export const guidePicture = (path: string): Reply | undefined => (path === '/guide.svg' ? { type: 'image/svg+xml', body: PICTURE } : undefined);

/** What the vendor's part of a phone's app does in the home's own network. */
export function answerNetwork(state: CamerasState, clock: Clock, { path, body }: Call): Reply {
  const { phone } = state;
  const { values = [] } = body as { values?: unknown[] };
  // The meaning of the values depends on the command: the camera's id comes first in
  // startSmartConfig but third in connectDeviceToWifi.
  const [first, second, third] = values.map(String);
  const isHome = () => NETWORKS.some(({ ssid }) => ssid === phone.wifi);
  const isNear = (deviceId: string | undefined) => phone.wifi === hotspotOf(deviceId ?? '');
  const knows = (ssid: string | undefined, password: string | undefined) => NETWORKS.some(network => network.ssid === ssid && network.password === password);
  // Puts the camera into the network, and 4 seconds later online. A camera that still needs a
  // password stops halfway: it can be found in the network but is not online until
  // startDevInitByIp has set one and calls this again.
  const join = (camera: Camera) => {
    camera.joins = { ...camera.joins!, isInNetwork: true };
    if (!camera.joins.needsPassword) clock.after(CONNECTING, () => (camera.status = 'online'));
  };

  switch (path.replace('/network/', '')) {
    case 'startSearchService':
      phone.isSearching = true;
      return { body: null };
    case 'stopSearchService':
      phone.isSearching = false;
      return { body: null };
    case 'checkWifi':
      return { body: phone.wifi };
    case 'getDeviceNetInfo': {
      const joins = state.devices[first ?? '']?.joins;
      // The phone finds a camera only while it searches, and only if both are in the home's
      // network or the phone is on the camera's own hotspot.
      const isSeen = phone.isSearching && joins && ((joins.isInNetwork && isHome()) || isNear(first));
      return { body: isSeen ? { byInitStatus: joins.needsPassword ? 3 : 2 } : null };
    }
    case 'startSmartConfig': {
      const camera = state.devices[first ?? ''];
      phone.isSending = true;
      clock.after(LISTENING, () => {
        // Checked after the 20 seconds, not at the start, so stopSmartConfig in the meantime keeps
        // the camera from joining. The second and third values are the network's name and
        // password.
        if (phone.isSending && camera?.joins?.mode.includes('SoundWave') && knows(second, third)) join(camera);
      });
      return { body: null };
    }
    case 'stopSmartConfig':
      phone.isSending = false;
      return { body: null };
    case 'connectPhoneToWifi': {
      // Only cameras in exactly the 'SoftAP' mode open a hotspot, and their safety code is its
      // password. The answer is null whether or not the phone got in; checkWifi shows where it is.
      const found = Object.entries(state.devices).find(([id, { joins }]) => hotspotOf(id) === first && joins?.mode === 'SoftAP');
      if (phone.joinsHotspots && found?.[1].safetyCode === second) phone.wifi = first!;
      return { body: null };
    }
    case 'getWifiListSoftAp':
      return phone.wifi.startsWith('DAP-') ? { body: NETWORKS.map(({ ssid }) => ({ wlanSSID: ssid })) } : refuse(403, 'No camera is near');
    case 'connectDeviceToWifi': {
      const camera = state.devices[third ?? ''];
      // Has to be tested before the phone changes networks below, because being near means being
      // on this camera's hotspot.
      if (!camera || !isNear(third)) return refuse(403, 'No camera is near');
      // The phone goes back to the network of the home by itself.
      phone.wifi = NETWORKS[0]!.ssid;
      // With a wrong password the phone is back home all the same and the answer does not differ;
      // the camera just never joins.
      if (knows(first, second)) join(camera);
      return { body: null };
    }
    case 'startDevInitByIp': {
      const camera = state.devices[first ?? ''];
      if (!camera?.joins?.needsPassword || !camera.joins.isInNetwork) return refuse(403, 'No such camera');
      camera.password = second!;
      // Must precede join, which starts the timer for going online only when no password is
      // needed.
      camera.joins.needsPassword = false;
      join(camera);
      return { body: null };
    }
    default:
      return refuse(404, 'Unknown');
  }
}
