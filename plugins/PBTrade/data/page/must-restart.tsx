import { Popup } from '@ob/ui';

/** The figures on the screen can't be relied on any more. It comes over whatever else is open. */
export function mustRestart(): void {
  Popup.show({
    className: 'PBLoginOut',
    title: '系统异常',
    content: <div className="PBLoginOutContent">系统出现异常，须强制重启</div>,
    buttons: ['确定'],
    closable: false,
    force: true,
    comesByItself: true,
    onBtnClick(index) {
      // a new page begins with a login
      if (index === 0 || index === 'enter') location.reload();
      return true;
    },
  });
}
