/*
 * Shows the product's name, versions and hotline; the container's version appears only when it
 * differs from the content's, and a fallback text stands in for an unset hotline.
 */
import { env } from '../../../core/page/env';

/** What this is, and whom to call. */
export function SystemAboutUs() {
  const version = env['CONTENT_VERSION'];
  const container = env['CONTAINER_VERSION'];
  return (
    <div className="help-page about">
      <h3>Ombrel</h3>
      <p>机构交易终端</p>
      <p>
        版本 {version}
        {container !== version && `（程序 ${container}）`}
      </p>
      <section>
        <b>全国统一客服热线</b>
        <p>交易日8:30-21:00</p>
        <p className="number">{env['NOVRA_SERVICE_HOTLINE'] || '请联系您的客户经理'}</p>
      </section>
    </div>
  );
}
