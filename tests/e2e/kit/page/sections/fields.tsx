/*
 * Lays out input controls in labelled rows, many of them controlled by values held in `Fields`,
 * the others left with their own defaults. When the module loads, before anything renders, it
 * hands stub objects to `offerBackend` and `offerMarket`, so that the controls have fixed data to
 * work with. Rows built from `states` show one control four times over a single shared value, so
 * an edit in the first copy appears in the other three. One stock field searches through
 * `searchLate`, whose replies wait until `window.late.answer` is called.
 */
import { useState } from 'react';
import { Asset } from '../../../../../base/backend/common/base-info/assets';
import { MSG_EVENTS } from '../../../../../base/backend/common/msg-events';
import { offerBackend } from '../../../../../base/backend/page/backend';
import { offerMarket } from '../../../../../base/renderer/page/market';
import type { AccountChoice } from '../../../../../base/ui/common/form/account-choices';
import {
  AssetSelect,
  DateField,
  DateInput,
  DateRangeField,
  FileImportControl,
  Input,
  IntegerInput,
  MonthField,
  MultipleCombobox,
  NumberField,
  NumberInput,
  OptionSelect,
  PasswordInput,
  PriceField,
  QuantityField,
  RangeInput,
  type Security,
  SingleCombobox,
  StockField,
  StockInput,
  TextAreaField,
  TimeField,
  TimeInput,
  TimeRangeField,
  TreeField,
} from '../../../../../base/ui/page/fields';
import '../../../../../base/ui/page/fields/fields.css';
import { Button } from '../../../../../base/ui/page/kit';
import { Row } from '../row';
import { searchStocks } from '../securities';

export const title = '输入';

/**
 * A list this long is why the account boxes below are given `virtual`. Values run from 66000000 to
 * 66099999. An index divisible by three gets the two tags 信用 and 冻结, any other gets 普通: index 0
 * has two tags, index 1 has one. Only index 2, account 66000002, is disabled.
 */
const accounts = Array.from({ length: 100_000 }, (_, at) => ({
  value: 66_000_000 + at,
  label: `${66_000_000 + at} 云舟量化${at}号`,
  tags:
    at % 3
      ? [{ type: 'success', text: '普通' }]
      : [
          { type: 'success', text: '信用' },
          { type: 'error', text: '冻结' },
        ],
  disabled: at === 2,
}));
/** What the terminal's window knows. */
const market = {
  // Resolves at once, with no delay and no data, so whoever awaits it simply goes on.
  getdebounceFreeze: async () => {},
  getAllAsset: () =>
    ['云舟量化一号', '云舟量化二号', '澄海稳健增强'].map(
      (projectname, at) =>
        new Asset({
          ...{
            projectid: at + 1,
            fundid: 1,
            exfundacct: 66012807 + at,
            fundname: projectname.slice(0, 2),
            projectname,
          },
          ...{ pathtype: 'm', busiflag: at === 1 ? '3' : '0', isFreeze: at === 2 ? 1 : 0, fundacctstatus: '0' },
        }),
    ),
  searchStocks,
  stockInfo: { onChange: () => ({ dispose() {} }) },
  stockOption: { onChange: () => ({ dispose() {} }) },
  // Ignores which stock is asked for and answers that it is a bond, so any code typed can stand
  // for one.
  stock: () => ({ isBond: () => true }),
  // Returns the same single record whatever is passed in, so a caller gets one entry even if it
  // asks about several bonds.
  querySimpleBondInfoBatch: async () => [
    { appraise: 'Z', netpriceflag: '0', nextbondintr: '0.4521', exchrate: '0.92', changetype: '1' },
  ],
};
/**
 * `on` never calls a listener, so no message arrives on this page. It still returns an object with
 * `dispose`, because a subscriber may want to end its subscription.
 */
const messages = { event: MSG_EVENTS, on: () => ({ dispose() {} }) };
// These two calls run as the module is evaluated, after its imports and before `Fields` first
// renders. The casts to `never` silence the type check on partial objects, so a member that a
// control newly needs has to be added to the stubs by hand; the compiler will not report it.
offerBackend({ messages, api: {}, user: {} } as never);
offerMarket({ info: { cache: market } } as never, {} as never, { channel: () => ({}) } as never);

/**
 * Three levels deep on one side and two on the other, so leaves sit at different depths. The
 * initial `group` and `groups` below name the leaf `b1`, and renaming it here means changing them
 * too.
 */
const firm = [
  {
    value: 'firm',
    label: '公司',
    children: [
      {
        value: 'bonds',
        label: '固定收益部',
        children: [
          { value: 'b1', label: '交易一组' },
          { value: 'b2', label: '交易二组' },
        ],
      },
      { value: 'stocks', label: '权益投资部', children: [{ value: 's1', label: '量化组' }] },
    ],
  },
];
/**
 * Values count from 1, so 暂停合作 is 4. The single select below compares with that number in
 * `onPreChange`, which answers false for it; inserting a broker before it would move the refusal
 * to another one.
 */
const brokers = ['云舟证券', '澄海证券', '北辰证券', '暂停合作'].map((label, at) => ({ value: at + 1, label }));
/**
 * The value is a string while the accounts have numeric values, so it can't equal one of them.
 */
const all = { value: '-1', label: '全部账户' };
/**
 * Spread after the shared props, so a state's flag wins over them. The position in this list ends
 * each accessible name, for example 价格0 for the plain field and 价格3 for the disabled one;
 * reordering the list changes what those names refer to.
 */
const states = [{}, { invalid: true }, { readOnly: true }, { disabled: true }];

/** Answers when the test says so. */
const waiting = new Map<string, (stocks: readonly Security[]) => void>();
/**
 * Keeps the resolver under the searched text, and the promise stays pending until that text is
 * answered. Searching the same text again replaces the resolver, so the earlier promise can no
 * longer be settled.
 */
const searchLate = (text: string) => new Promise<readonly Security[]>((resolve) => waiting.set(text, resolve));
// Searches may be answered in any order: after typing 6 and then 60, a test can answer 60 first
// and 6 last, to see what a late reply does. A text that was not searched has no resolver, and the
// call does nothing.
Object.assign(window, { late: { answer: (text: string) => waiting.get(text)?.(searchStocks(text)) } });

export default function Fields() {
  // Separate from `stock`, so a reply that comes late changes only the remote field and not the
  // four that answer from `searchStocks` directly.
  const [far, setFar] = useState<Security | '' | undefined>('');
  const [asset, setAsset] = useState<string | number>();
  const [assets, setAssets] = useState<readonly AccountChoice[]>([]);
  // Feeds the default value of the stock lookup, and the clear button sets it to an empty string.
  // What the lookup reports goes to `code` instead, so the two can differ.
  const [known, setKnown] = useState('600519');
  const [code, setCode] = useState('');
  // Dates are digit strings, year first, without separators: eight digits for a day and six for a
  // month.
  const [day, setDay] = useState('20260105');
  const [month, setMonth] = useState('202601');
  // Both ends travel in one object, so a change replaces the pair in a single update.
  const [days, setDays] = useState({ begin: '20260105', end: '20260109' });
  const [time, setTime] = useState('093000');
  // Four digits rather than the six of `time`, because the range field is set to `withoutSeconds`.
  const [times, setTimes] = useState({ begin: '0930', end: '1130' });
  const [group, setGroup] = useState('b1');
  const [groups, setGroups] = useState<string[]>(['b1']);
  // Kept as text, because a number would lose the last zero: 1482.60 would read 1482.6.
  const [price, setPrice] = useState('1482.60');
  // The field is given this text only when it is a number other than zero. With '0' or '-' stored
  // here the field receives an empty value, whereas '0.5' is passed on as it is. This shows how
  // the field copes with a parent that does not hand back what was typed.
  const [offset, setOffset] = useState('');
  // Falls back to '0' when the input is emptied, so this state is never an empty string.
  const [float, setFloat] = useState('0');
  const [limit, setLimit] = useState('0');
  const [num, setNum] = useState('1200');
  const [stock, setStock] = useState<Security | '' | undefined>('');
  // Index 1 of `accounts`: it is enabled and has a single tag, and its next neighbour is the
  // disabled one.
  const [account, setAccount] = useState<number>(66_000_001);
  // Typed as a mutable array like `accounts`, which is why the handler copies the selection into a
  // new array before storing it.
  const [several, setSeveral] = useState<typeof accounts>([]);
  // Holds the whole option and not just its value. The `!` rests on `brokers` having at least one
  // entry.
  const [broker, setBroker] = useState(brokers[0]!);
  const [chosen, setChosen] = useState<readonly (typeof brokers)[number][]>([]);
  const [text, setText] = useState('大单请分批，注意收盘前');
  return (
    <>
      <Row what="价格">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 160 }}>
            <PriceField aria-label={`价格${at}`} value={price} onChange={setPrice} {...state} />
          </span>
        ))}
      </Row>
      <Row what="数量">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 160 }}>
            <QuantityField aria-label={`数量${at}`} max={9e6} value={num} onChange={setNum} {...state} />
          </span>
        ))}
        <span style={{ width: 160 }}>
          <NumberField placeholder="增减" minus decimals={4} value="" onChange={() => {}} />
          <NumberField aria-label="偏移" decimals={2} value={Number(offset) ? offset : ''} onChange={setOffset} />
          <NumberInput
            {...{ 'aria-label': '浮动', precision: 2, min: '-100', value: float }}
            onChange={(text) => setFloat(text || '0')}
          />
          <NumberField aria-label="阈值" minus decimals={4} value={limit} onChange={setLimit} />
        </span>
      </Row>
      <Row what="证券">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 200 }}>
            <StockField aria-label={`证券${at}`} value={stock} onChange={setStock} search={searchStocks} {...state} />
          </span>
        ))}
        <span style={{ width: 200 }}>
          <StockField aria-label="远程证券" value={far} onChange={setFar} search={searchLate} />
        </span>
      </Row>
      <Row what="账户">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 200 }}>
            <SingleCombobox
              aria-label={`账户${at}`}
              options={accounts}
              value={account}
              onSelect={setAccount}
              virtual
              {...state}
            />
          </span>
        ))}
      </Row>
      <Row what="多个账户">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 200 }}>
            <MultipleCombobox
              aria-label={`多个账户${at}`}
              placeholder="8位资金账户/产品名称"
              options={accounts}
              value={several}
              onSelect={(chosen) => setSeveral([...chosen])}
              {...{ all, ...state }}
              clearable
              virtual
            />
          </span>
        ))}
      </Row>
      <Row what="按名称">
        <span style={{ width: 240 }}>
          <AssetSelect aria-label="交易账户" value={asset} onSelect={setAsset} />
        </span>
        <span style={{ width: 240 }}>
          <AssetSelect aria-label="多个交易账户" isMulti value={assets} onSelect={setAssets} />
        </span>
        <span style={{ width: 200 }}>
          <StockInput aria-label="证券查找" defaultValue={known} onInputStock={(stock) => setCode(stock.stkcode)} />
        </span>
        <output id="code">{code}</output>
        <Button onClick={() => setKnown('')}>清除证券</Button>
      </Row>
      <Row what="按选项">
        <span style={{ width: 200 }}>
          <OptionSelect
            aria-label="券商"
            options={brokers}
            value={broker}
            onChange={setBroker}
            onPreChange={(option) => option.value !== 4}
            footer="共 4 家"
          />
        </span>
        <span style={{ width: 200 }}>
          <OptionSelect
            aria-label="多个券商"
            isMulti
            mulTitle="全部券商"
            options={brokers}
            value={chosen}
            onChange={setChosen}
          />
        </span>
        <span style={{ width: 200 }}>
          <OptionSelect aria-label="加载中" loading />
        </span>
        <span style={{ width: 200 }}>
          <StockInput aria-label="债券" placeholder="债券" isShowBondRiskInfo />
        </span>
      </Row>
      <Row what="日期">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 130 }}>
            <DateField aria-label={`日期${at}`} value={day} onChange={setDay} showToday {...state} />
          </span>
        ))}
        <span style={{ width: 130 }}>
          <MonthField aria-label="月份" value={month} onChange={setMonth} />
        </span>
        <span style={{ width: 280 }}>
          <DateRangeField aria-label="区间" value={days} onChange={setDays} />
        </span>
      </Row>
      <Row what="时间">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 130 }}>
            <TimeField aria-label={`时间${at}`} value={time} onChange={setTime} {...state} />
          </span>
        ))}
        <TimeRangeField aria-label="时段" value={times} onChange={setTimes} withoutSeconds />
      </Row>
      <Row what="机构">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 200 }}>
            <TreeField aria-label={`机构${at}`} options={firm} value={group} onChange={setGroup} {...state} />
          </span>
        ))}
        <span style={{ width: 200 }}>
          <TreeField several aria-label="多个机构" options={firm} value={groups} onChange={setGroups} />
        </span>
      </Row>
      <Row what="带单位">
        <span style={{ width: 320 }}>
          <NumberInput
            label="限额"
            defaultValue=""
            precision={2}
            max="100000000"
            hasPopText
            hasChineseDigit
            unitList={{ options: ['元', '万元'], defaultValue: '元' }}
          />
        </span>
        <span style={{ width: 120 }}>
          <IntegerInput aria-label="天数" defaultValue={7} unit="天" />
        </span>
        <span style={{ width: 260 }}>
          <RangeInput label="涨幅" placeholders={['最小', '最大']} errors={[false, true]} />
        </span>
        <TimeInput defaultValue={['9', '30', '0']} />
        <span style={{ width: 140 }}>
          <DateInput aria-label="交易日" />
        </span>
      </Row>
      <Row what="文本">
        <span style={{ width: 160 }}>
          <Input defaultValue="可清空" clearable IconClass="search-block" />
        </span>
        <FileImportControl onChange={() => {}} />
        <PasswordInput className="show-password" />
      </Row>
      <Row what="长文本">
        {states.map((state, at) => (
          <span key={String(at)} style={{ width: 200 }}>
            <TextAreaField
              aria-label={`长文本${at}`}
              value={text}
              onChange={setText}
              rows={2}
              maxLength={100}
              showCount
              {...state}
            />
          </span>
        ))}
      </Row>
    </>
  );
}
