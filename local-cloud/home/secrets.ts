// The keys that scripts/settings.mjs made for this machine, which the app and its clouds share.
import { constants, publicEncrypt } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

interface Secrets {
  clientId: string;
  clientSecret: string;
  ajaxApiKey: string;
  browserKey: string;
  cameraAppId: string;
  cameraAppSecret: string;
  rsa: { publicKey: string; privateKey: string };
}

export const SECRETS = JSON.parse(readFileSync(join(import.meta.dirname, '../../settings.local.json'), 'utf8')) as Secrets;

/** As the app keeps passwords in an account record. */
export const encrypted = (text: string): string =>
  publicEncrypt({ key: SECRETS.rsa.publicKey, padding: constants.RSA_PKCS1_PADDING }, Buffer.from(text)).toString('base64');
