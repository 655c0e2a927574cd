import { Injectable } from '@angular/core';

/** What one block of the key pair holds, after its padding. */
const LONGEST = 117;

interface KeyPair {
  publicKey: string;
  privateKey: string;
}

/** Passwords in the account's record, and texts in QR codes. The key pair comes with the build, so that every phone reads them. */
@Injectable({ providedIn: 'root' })
export class EncryptionService {
  private pair?: Promise<KeyPair>;

  /** A new text each time; the empty one when the text is too long for the key. */
  async encrypt(text: string): Promise<string> {
    if (sizeOf(text) > LONGEST) return '';
    const [cipher, { publicKey }] = await Promise.all([this.cipher(), this.keys()]);
    cipher.setPublicKey(publicKey);
    return cipher.encrypt(text) || '';
  }

  /** The empty text for everything that wasn't encrypted with this pair. */
  async decrypt(text: string): Promise<string> {
    if (!text) return '';
    const [cipher, { privateKey }] = await Promise.all([this.cipher(), this.keys()]);
    cipher.setPrivateKey(privateKey);
    return cipher.decrypt(text) || '';
  }

  /** 64 lower-case hex digits. */
  async sha256hash(text: string): Promise<string> {
    const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
    return Array.from(new Uint8Array(digest), byte => byte.toString(16).padStart(2, '0')).join('');
  }

  private async cipher() {
    const { JSEncrypt } = await import('jsencrypt');
    return new JSEncrypt();
  }

  private keys(): Promise<KeyPair> {
    return (this.pair ??= readKeys().catch(error => {
      this.pair = undefined;
      throw error;
    }));
  }
}

async function readKeys(): Promise<KeyPair> {
  const reply = await fetch('assets/encryption/rsa.pem.json');
  if (!reply.ok) throw new Error('The keys cannot be read');
  return (await reply.json()) as KeyPair;
}

/** In bytes, as the cipher writes them: an emoji is two characters of three bytes. */
const sizeOf = (text: string): number => [...Array(text.length).keys()].reduce((size, index) => size + bytesOf(text.charCodeAt(index)), 0);
const bytesOf = (character: number): number => (character < 0x80 ? 1 : character < 0x800 ? 2 : 3);
