/*
 * Shows the system cache tools over an in-memory set of caches, and two buttons that run
 * `untilLoaded` against a check that succeeds at a chosen try. The number of tries made is
 * appended to the `answers` output, where it can be read back.
 */
import { useState } from 'react';
import type { SystemCaches } from '../../../../../base/renderer/common/base-info/cache-update';
import { SystemCacheTools, usualCaches } from '../../../../../base/renderer/page/base-info/cache-manager';
import { untilLoaded } from '../../../../../base/renderer/page/base-info/retry';
import '../../../../../base/renderer/page/base-info/base-info.css';
import { Button } from '../../../../../base/ui/page/ui-package';
import { Row } from '../row';

export const title = '基础信息';

const names = { fund: '产品', asset: '资产单元', fundacct: '资金账户', org: '机构', user: '用户', broker: '券商' };
const entries = Object.entries(names).map(([name, cachecaption]) => ({ cachename: `@${name}`, cachecaption }));
const caches: SystemCaches = {
  init() {},
  getAgCacheConfig: () => entries,
  async getCacheConfigData(asked) {
    await new Promise((resolve) => setTimeout(resolve, 400));
    const there = asked.filter((name) => name !== '@broker');
    return Object.fromEntries(there.map((name) => [name, [1, 2, 3].map((id) => ({ id, name: `${name} ${id}` }))]));
  },
};

export default function BaseInfo() {
  const [answers, setAnswers] = useState<string[]>([]);
  /** Loads at this try. */
  const load = async (hit: number) => {
    // Counted per click, so overlapping loads don't disturb each other's number.
    let tries = 0;
    await untilLoaded('债券信息', async () => ++tries >= hit);
    setAnswers((before) => [...before, `第${tries}次`]);
  };
  return (
    <>
      <Row what="系统缓存">
        <SystemCacheTools caches={caches} checked={usualCaches} />
      </Row>
      <Row what="加载后打开">
        <Button onClick={() => load(4)}>第四次成功</Button>
        <Button onClick={() => load(6)}>第六次成功</Button>
      </Row>
      <output id="answers">{answers.join('; ')}</output>
    </>
  );
}
