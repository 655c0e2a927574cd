import { TestBed } from '@angular/core/testing';
import { constants, generateKeyPairSync, privateDecrypt, publicEncrypt } from 'node:crypto';
import { EncryptionService } from './encryption.service.ts';

const { publicKey, privateKey } = generateKeyPairSync('rsa', {
  modulusLength: 1024,
  publicKeyEncoding: { type: 'spki', format: 'pem' },
  privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
});
const padding = constants.RSA_PKCS1_PADDING;
let encryption: EncryptionService;

beforeEach(() => {
  vi.stubGlobal('fetch', async () => Response.json({ publicKey, privateKey }));
  encryption = TestBed.inject(EncryptionService);
});

it.each(['Demo1234', 'jelszó Ő 密码', 'x'.repeat(117)])('writes and reads what every other program with the key pair does: %s', async text => {
  const secret = await encryption.encrypt(text);
  expect(privateDecrypt({ key: privateKey, padding }, Buffer.from(secret, 'base64')).toString()).toBe(text);
  expect(await encryption.decrypt(publicEncrypt({ key: publicKey, padding }, Buffer.from(text)).toString('base64'))).toBe(text);
  expect(await encryption.encrypt(text)).not.toBe(secret);
});

it.each(['x'.repeat(118), 'é'.repeat(59), '😀'.repeat(20)])('gives nothing for a text that is too long: %s', async text => {
  expect(await encryption.encrypt(text)).toBe('');
});

it.each(['', 'Demo1234', Buffer.alloc(128, 7).toString('base64')])('gives nothing for what was not encrypted with the pair: "%s"', async text => {
  expect(await encryption.decrypt(text)).toBe('');
});

it('hashes as the cloud of the hubs expects', async () => {
  expect(await encryption.sha256hash('Demo1234é')).toBe('143cd438d367affef0842afa553cd2eb366f6de9228425c573ae4b08bd9552d9');
});
