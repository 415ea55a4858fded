import { constants, publicEncrypt } from 'node:crypto';

/**
 * The form in which a password, MAC address or disk id goes to the firm: RSA-OAEP with SHA-256, base64. The content
 * server publishes the key (PEM) as `login_public_key`. Throws when the text is longer than the key can take, 190 bytes.
 */
export function encryptLoginSecret(text: string, publicKey: string): string {
  const key = { key: publicKey, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' };
  return publicEncrypt(key, Buffer.from(text)).toString('base64');
}
