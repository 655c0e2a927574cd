import type { Meaning } from './failure-text.ts';

/** Words of the hub's cloud, all of which must occur, and what they mean to people. The first row that fits wins. */
export const HUB_REFUSALS: readonly Meaning[] = [
  [['The user is already bound to the hub'], 'USER_ALREADY_INVITED', 1000],
  [['failed phone format'], 'ENTER_VALID_PHONE', 2500],
  [['Overlaps with validated account credentials'], 'ACCOUNT_PHONE_EXISTS', 3500],
  [['bad or discarded token'], 'INCORRECT_CODE', 2500],
  [['Size must be between 2 and 6'], 'INVALID_CODE_FORMAT', 2500],
  [['Wrong login or password'], 'INVALID_AJAX_PW', 1000],
  [['delete room that contains any device'], 'CANT_DELETE_ROOM', 3000],
  [['delete group that contains any device'], 'CANT_DELETE_GROUP', 3000],
  [['Device QR code should be in format 00000'], 'WRONG_DEV_ID_FORMAT', 2500],
  [['WRONG_STATE'], 'CANNOT_PERFORM_OPERATION', 2500],
  [['master_key_in_use'], 'CODE_ALREADY_IN_USE', 4000],
  [['Hub QR code should be in format'], 'REG_KEY_FORMAT', 4000],
  [['RECEIVER_OFFLINE'], 'HUB_OFFLINE', 3000],
  [['Forbidden'], 'NO_PERMISSION', 2500],
  [['bad_password_hash_or_new_phone'], 'ENTER_VALID_PHONE', 3000],
  [['not_unique_new_phone'], 'ACCOUNT_PHONE_EXISTS', 3000],
  [['invalid_master_key'], 'INVALID_HUB_CODE', 3000],
  [['Malformed Object id'], 'HUB_ID_WRONG', 3000],
  [["RangeExtender device doesn't support binding to"], 'DEVICE_BINDING_NOT_SUPPORTED', 3500],
  [['Hub must have at least one linked keypad-like device with nfc enabled'], 'HUB_NFC_INFO', 5000],
  [['Access card operation already in progress'], 'OP_IN_PROGRESS', 3000],
  [['profi_does_not_exist'], 'INSTALLER_NOT_FOUND_WITH_EMAIL', 3000],
  [['requests per minute', 'exceeded'], 'REQUESTS_EXCEEDED', 4000],
];
