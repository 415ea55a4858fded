import type { ReactNode } from 'react';
import { Icon } from './icons';

/** Stands in the place of a screen that its user may not see. */
export function NoPermission({ title }: { title?: ReactNode }) {
  return (
    <section className="tm-no-permission">
      <header>{title}</header>
      <div className="tm-empty">
        <Icon name="warning" size={32} />
        <b>暂无权限，请联系管理员</b>
      </div>
    </section>
  );
}
