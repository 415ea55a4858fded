import { Button } from '@ob/ui';
import { useState } from 'react';

export interface CopiedPasswordProps {
  errmsg: string;
  password: string;
  isCopied: boolean;
}

/** A new user's first password is told once, and shown only to who asks to see it. */
export function CopiedPassword({ errmsg, password, isCopied }: CopiedPasswordProps) {
  const [isShown, setShown] = useState(!isCopied);
  return (
    <>
      {errmsg} 密码为：{isShown ? password : '********'}
      {isCopied ? '，已复制到剪贴板' : '，未能复制到剪贴板，请记下'}{' '}
      {!isShown && (
        <Button kind="link" onClick={() => setShown(true)}>
          显示
        </Button>
      )}
    </>
  );
}
