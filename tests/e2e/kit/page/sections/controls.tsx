/*
 * Lays out the controls of the UI kit in rows, by size, kind and state, on one page. The controls
 * that respond to input are mostly controlled: their values sit in the component's `useState`
 * hooks and come back as props after a change. Several controls share one state, so using one of
 * them also moves the others. Disabled and error examples get fixed values and a handler that does
 * nothing, while the indeterminate `CheckBox` starts from `defaultChecked` and has no state here.
 */
import { useState } from 'react';
import {
  Button,
  CheckBox,
  Checkbox,
  Empty,
  FilterBar,
  FolderSelect,
  FormRow,
  Icon,
  Progress,
  Radio,
  RadioGroup,
  Select,
  SuggestField,
  Switch,
  TabStrip,
  TextField,
  ToolTip,
  Tooltip,
} from '../../../../../base/ui/page/kit';
import { Row } from '../row';

export const title = '控件';

/**
 * Five written entries and 30 generated ones make 35 options, enough for a long list. Generated
 * values count from 0 and labels from 1, so `m0` is '市场 1' and `m29` is '市场 30'. 'sz' and 'sz2'
 * have labels that both begin with 深圳, and 'hk' is a disabled entry. The array is built once
 * outside the component, so a redraw passes the same reference to the selects.
 */
const markets = [
  { value: 'sh', label: '上海证券交易所', keys: '1 SHZQJYS' },
  { value: 'sz', label: '深圳证券交易所', keys: '2 SZZQJYS' },
  { value: 'bj', label: '北京证券交易所', keys: '3 BJZQJYS', detail: '北交所' },
  { value: 'hk', label: '港股通', keys: 'GGT', disabled: true },
  { value: 'sz2', label: '深圳', keys: 'SZ' },
  ...Array.from({ length: 30 }, (_, at) => ({ value: `m${at}`, label: `市场 ${at + 1}`, keys: `M${at}` })),
];
/**
 * Fills the required-looking `onChange` of controls whose value is fixed, so a change reported by
 * one of them leaves the page's state as it was.
 */
const noop = () => {};

export default function Controls() {
  // Shared by the select with id `market` and the one in the filter bar: a choice in either shows
  // in both. It starts at 'sh', the first option.
  const [market, setMarket] = useState('sh');
  const [address, setAddress] = useState('');
  // Drives two checkboxes and the enabled switch together; turning off 不再提醒 also turns off 轻量模式
  // and 只看未完成.
  const [isOn, setOn] = useState(true);
  // Shared by two radio groups whose options differ. 'buy' and 'sell' exist in both, but 'move'
  // exists just in the second, so picking 划转 leaves the first group with a value that matches none
  // of its options.
  const [side, setSide] = useState('buy');
  // Holds a tab's id, not its label: ids run from 0 to 13 and labels from 1 to 14, so 0 is 指令管理1.
  // The 14 tabs share a box 420 pixels wide.
  const [tab, setTab] = useState(0);
  // The count itself is never read. Raising it makes React render the page again with the other
  // states unchanged, which shows how the controls take a redraw that brings them no new value.
  const [, tick] = useState(0);
  return (
    <>
      {(['m', 's', 'l'] as const).map((size) => (
        <Row key={size} what={`按钮 ${size}`}>
          {(['main', 'quiet', 'buy', 'sell', 'link'] as const).map((kind) => (
            <Button key={kind} kind={kind} size={size}>
              {kind}
            </Button>
          ))}
          <Button kind="main" size={size} disabled>
            禁用
          </Button>
          <Button kind="buy" size={size} busy>
            处理中
          </Button>
        </Row>
      ))}
      <Row what="按钮颜色">
        <Button warn>warn</Button>
        <Button danger>danger</Button>
        <Button success>success</Button>
        <Button transfer>transfer</Button>
        <Button hotkey="F5">撤单</Button>
        <Button icon={<Icon name="more" />} aria-label="更多" />
        <Button href="https://example.com">链接</Button>
      </Row>
      <Row what="选择">
        <FormRow label="市场">
          <Select id="market" options={markets} value={market} onChange={setMarket} />
        </FormRow>
        <Button onClick={() => tick((count) => count + 1)}>重绘</Button>
        <span style={{ width: 160 }}>
          <Select aria-label="禁用" options={markets} value="sz" onChange={noop} disabled />
        </span>
        <span style={{ width: 160 }}>
          <Select aria-label="错误" options={markets} value={undefined} onChange={noop} invalid placeholder="请选择" />
        </span>
        <span style={{ width: 160 }}>
          <SuggestField
            aria-label="地址"
            value={address}
            onChange={setAddress}
            suggestions={[{ value: 'ws://10.0.0.1:9000', label: 'ws://10.0.0.1:9000' }]}
          />
        </span>
      </Row>
      <Row what="勾选">
        <Checkbox checked={isOn} onChange={setOn}>
          不再提醒
        </Checkbox>
        <Checkbox checked onChange={noop} disabled>
          禁用
        </Checkbox>
        <Switch checked={isOn} onChange={setOn}>
          轻量模式
        </Switch>
        <Switch checked onChange={noop} disabled>
          禁用
        </Switch>
        <RadioGroup
          label="方向"
          joined
          value={side}
          onChange={setSide}
          options={[
            { value: 'buy', label: '买入' },
            { value: 'sell', label: '卖出' },
            { value: 'none', label: '禁用', disabled: true },
          ]}
        />
        <CheckBox text="自己记住" indeterminate defaultChecked />
      </Row>
      <Row what="单选">
        <RadioGroup value={side} onChange={setSide} label="颜色">
          <Radio value="buy" warn>
            买入
          </Radio>
          <Radio value="sell">卖出</Radio>
          <Radio value="move" transfer>
            划转
          </Radio>
          <Radio value="off" disabled>
            禁用
          </Radio>
        </RadioGroup>
      </Row>
      <Row what="提示">
        <Tooltip text="撤销所有勾选的委托">
          <Button>悬停</Button>
        </Tooltip>
        <ToolTip trigger="click" placement="bottom" title={<Button size="s">可以点击</Button>}>
          <Button>点击</Button>
        </ToolTip>
        <ToolTip trigger="event" open type="error" placement="bottom-left" title="数量须为 100 的整数倍">
          <Button>错误</Button>
        </ToolTip>
        <ToolTip trigger="event" open hasArrow placement="bottom" title="有箭头">
          <Button>箭头</Button>
        </ToolTip>
        <span style={{ width: 220 }}>
          <FolderSelect value="/home/trader/导出" />
        </span>
      </Row>
      <Row what="标签页">
        <div style={{ width: 420 }}>
          <TabStrip
            label="菜单"
            value={tab}
            onChange={setTab}
            tabs={Array.from({ length: 14 }, (_, id) => ({ id, label: `指令管理${id + 1}` }))}
          />
        </div>
      </Row>
      <FilterBar id="filters">
        <FormRow label="交易市场">
          <Select options={markets} value={market} onChange={setMarket} />
        </FormRow>
        <FormRow label="证券代码">
          <TextField placeholder="代码 / 名称 / 拼音" />
        </FormRow>
        <FormRow label="资产单元名称">
          <TextField />
        </FormRow>
        <Checkbox checked={isOn} onChange={setOn}>
          只看未完成
        </Checkbox>
        <Button kind="main" size="s">
          查询
        </Button>
      </FilterBar>
      <Row what="状态">
        <span style={{ width: 160 }}>
          <Progress label="进度" value={0.4} />
        </span>
        <span style={{ width: 160 }}>
          <Progress label="进度" />
        </span>
        <Empty title="今日没有委托" hint="下单后在这里查看" />
      </Row>
    </>
  );
}
