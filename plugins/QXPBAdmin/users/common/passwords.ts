import { passwordKinds } from './user-fields';

const LENGTH = 8;
const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';

/** Each character is as likely as any other: bytes beyond the last whole round are thrown away. */
export function randomPassword(random: (bytes: Uint8Array) => Uint8Array): string {
  const most = 256 - (256 % characters.length);
  let password = '';
  while (password.length < LENGTH) {
    for (const byte of random(new Uint8Array(LENGTH))) {
      if (byte < most && password.length < LENGTH) password += characters[byte % characters.length];
    }
  }
  return password;
}

/** Why these two can't be a new password, or ''. A user who is changed may keep his. */
export function passwordFault(kind: string, password: string, confirmed: string, isAdding: boolean): string {
  if (isAdding && kind === passwordKinds.standard && !password) return '系统未设置默认密码，请选择其他密码方式';
  if (isAdding && !password) return '请输入密码';
  return password === confirmed ? '' : '两次密码不一致！';
}
