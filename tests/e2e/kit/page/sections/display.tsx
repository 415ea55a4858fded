/*
 * Lays out paging, tags, steps, ratings, cards, network states, price levels and summary bars in
 * labelled rows. Controls that a user can change write back through the setters in `Display`,
 * while their neighbours show fixed or disabled variants. The two summary bars at the end share
 * `sums` and differ only in width. `Book` keeps its own price and clicked text, so raising the
 * price does not render the rest again.
 */
import { useState } from 'react';
import {
  Button,
  Card,
  NarrowPanel,
  NetworkStatus,
  Pagination,
  PriceLevels,
  Rate,
  ScrollDataBar,
  Steps,
  Tag,
} from '../../../../../base/ui/page/ui-package';
import { Row } from '../row';

export const title = '分页与展示';

/**
 * The inner array puts the two sell figures into one entry of the list, while the other entries
 * hold one figure each. The net value is the buy amount less the sell amount: 29,837,610 -
 * 7,210,250 = 22,627,360.
 */
const sums = [
  { label: '总买入数量', value: '312,400' },
  { label: '总买入金额', value: '29,837,610.00', tips: '按成交价计算，不含费用' },
  [
    { label: '总卖出数量', value: '274,400' },
    { label: '总卖出金额', value: '7,210,250.00' },
  ],
  { label: '净额', value: '22,627,360.00' },
];
const steps = [{ title: '电子签约' }, { title: '开通账户' }, { title: '签署协议' }];

export default function Display() {
  const [page, setPage] = useState(10);
  // 600 items at 30 a page make the 20 pages given below. Both totals are literals, so choosing
  // another size changes `currentPageSize` alone.
  const [size, setSize] = useState(30);
  const [step, setStep] = useState(1);
  // Two places change this: the panel's own toggle flips it, and the button inside the panel sets
  // it to false.
  const [isShown, setShown] = useState(false);
  const [rate, setRate] = useState(4);
  return (
    <>
      <Row what="分页">
        <Pagination
          total={600}
          totalPage={20}
          defaultCurrent={page}
          showSizeChanger
          currentPageSize={size}
          onChange={setPage}
          onPageSizeChange={setSize}
        />
      </Row>
      <Row what="">
        <Pagination totalPage={5} />
        <Pagination total={9} totalPage={1} disabled />
      </Row>
      <Row what="标签">
        {['success', 'info', 'warn', 'error', 'buy', 'sell', '#7a45c0'].map((color) => (
          <Tag key={color} color={color}>
            {color}
          </Tag>
        ))}
        <Tag closable>可关闭</Tag>
        <Tag closable color="info" onClose={(event) => event.preventDefault()} onClick={() => {}}>
          不能关闭
        </Tag>
      </Row>
      <Row what="步骤">
        <Steps className="wide" style={{ width: 480 }} current={step} items={steps} onChange={setStep} />
        <Steps
          style={{ width: 300 }}
          items={[
            { title: '下达', status: 'finish' },
            { title: '审批', status: 'error' },
          ]}
        />
      </Row>
      <Row what="评价">
        <Rate value={rate} onChange={setRate} />
        <Rate value={3} highlightSelectedOnly={false} disabled />
      </Row>
      <Row what="卡片与收起">
        <Card
          style={{ width: 240 }}
          headerProps={{ title: '风控', extra: <Button size="s">刷新</Button> }}
          bottomChildren="其余 14 项通过"
        >
          单券占净值 9.09%
        </Card>
        <div style={{ height: 110 }}>
          <NarrowPanel isShow={isShown} toggleShowFN={() => setShown(!isShown)} thumbnailText="分发设置">
            <Card style={{ width: 160 }} headerProps={{ title: '分发设置' }}>
              <Button onClick={() => setShown(false)}>收起</Button>
            </Card>
          </NarrowPanel>
        </div>
      </Row>
      <Row what="网络状态">
        {(['success', 'warn', 'fail', 'disconnect', 'pending', ''] as const).map((type) => (
          <NetworkStatus key={type} type={type} tips={type || '无图标'} autoHiden={false} />
        ))}
        <NetworkStatus type="success" tips="三秒后消失" />
      </Row>
      <Row what="五档">
        <Book />
      </Row>
      <ScrollDataBar data={sums} title="已选 26 条" />
      <ScrollDataBar data={sums} title="已选 26 条" style={{ width: 360 }} />
    </>
  );
}

function Book() {
  const [price, setPrice] = useState(10);
  // Holds the text of the level as it was when clicked, so a later price rise leaves it unchanged.
  const [taken, setTaken] = useState('');
  // The parameter hides the state of the same name, since the buy side passes a different number.
  // At the start the sides are 9.99 and 10.00, and after one rise 10.49 and 10.50. `toFixed(2)`
  // keeps the rounding noise of the subtraction out of the text, and `texts[0]` is what a click
  // copies into `taken`.
  const level = (price: number) => ({ price, size: 100, texts: [price.toFixed(2), '100'] as const });
  return (
    <>
      <PriceLevels
        of="1:600000"
        buy={[level(price - 0.01)]}
        sale={[level(price)]}
        close={10}
        onClick={(_row, { texts }) => setTaken(texts[0])}
      />
      <Button onClick={() => setPrice(price + 0.5)}>涨价</Button>
      <output>{taken}</output>
    </>
  );
}
