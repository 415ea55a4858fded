/*
 * Shows split panes, tabs, scrolling, a context menu, progress bars, badges and veils in labelled
 * rows. Most of it is static. Three pieces of state in `Layout` carry the interaction: the menu
 * writes the chosen title to the `picked` output, the tab strip adds and drops names, and one
 * button lifts or lowers the first veil. `Figures` supplies the same prices under both veils, so
 * the loading look and the stale look can be compared.
 */
import { useState } from 'react';
import {
  Badge,
  Button,
  GlobalLoader,
  HGROUP,
  LayoutGrid,
  Menu,
  NoPermission,
  ProgressBar,
  ResizePanel,
  ScrollWrap,
  SvgIcon,
  Tabs,
  TextHighlighter,
  Veil,
  VGROUP,
  View,
} from '../../../../../base/ui/page/ui-package';
import { Row } from '../row';

export const title = '布局、标签页、菜单与遮罩';

/**
 * Serves only as the submenu of the copy action, where each name becomes an entry.
 */
const columns = ['委托号', '证券代码', '委托价格'];
/**
 * `as const` keeps the separator string and the titles as literal types. The entries differ on
 * purpose: one is disabled, one checked, one has children, and some carry a shortcut text in
 * `detail`.
 */
const actions = [
  { title: '撤单', detail: 'F5' },
  { title: '追单', detail: 'F6', disabled: true },
  '__seperator__',
  { title: '只看未完成', checked: true },
  { title: '复制', children: columns.map((name) => ({ title: name })) },
] as const;

export default function Layout() {
  const [picked, setPicked] = useState('');
  // A name is at once the React key, the tab's id and its label, and `closeTab` filters by it.
  // Whether a tab can be closed depends on its place: the first two cannot, those from the third
  // on can. With three tabs open, the next one created is 页面4.
  const [tabs, setTabs] = useState(['今日指令', '委托', '成交']);
  // Starts true, so the first veil is already up when the page appears.
  const [isLoading, setLoading] = useState(true);
  // Two rows below compute their values. Grid cells take `at % 2` as column and `at >> 1` as row,
  // so cell 2 lands in column 0, row 1. Progress is `at * 30 + 12.345`, giving 12.345, 42.345,
  // 72.345 and 102.345; the last lies beyond 100, and each bar is given one more decimal than the
  // one before.
  return (
    <>
      <Row what="分隔">
        <div style={{ width: 480, height: 130 }}>
          <HGROUP id="show">
            <View width={120}>固定宽度</View>
            <VGROUP>
              <View>上</View>
              <View flex={2}>下</View>
            </VGROUP>
            <View>右</View>
          </HGROUP>
        </div>
        <div style={{ width: 240, height: 130 }}>
          <LayoutGrid cols={2} rows={2}>
            {[0, 1, 2, 3].map((at) => (
              <View key={at} col={at % 2} row={at >> 1}>
                {at + 1}
              </View>
            ))}
          </LayoutGrid>
        </div>
        <ResizePanel width={140} height={130} minWidth={80} maxWidth={240}>
          可调宽度
        </ResizePanel>
      </Row>
      <Row what="标签页">
        <div style={{ width: 480 }}>
          <Tabs
            toolBtns={<Button size="s">导出</Button>}
            MenuClassname="show-third"
            createTab={() => setTabs((all) => [...all, `页面${all.length + 1}`])}
            closeTab={(id) => setTabs((all) => all.filter((name) => name !== id))}
          >
            {tabs.map((name, index) => (
              <div key={name} data-key={name} data-label={name} data-closable={index > 1} data-info={index ? '' : '3'}>
                {index === 1 ? <p className="show-third">下级菜单</p> : `${name}的内容`}
              </div>
            ))}
          </Tabs>
        </div>
      </Row>
      <Row what="滚动与权限">
        <div style={{ width: 240, height: 90 }}>
          <ScrollWrap>
            <p style={{ width: 400 }}>比它的位置更宽，也更长。</p>
            {Array.from({ length: 8 }, (_, at) => (
              <p key={String(at)}>第 {at + 1} 行</p>
            ))}
          </ScrollWrap>
        </div>
        <div style={{ width: 320 }}>
          <NoPermission title="产品管理" />
        </div>
        <TextHighlighter replaceSrc="银行" replaceStyle={{ color: 'var(--tm-accent)' }} showRemarkTitle>
          工商银行、<i>招商银行</i>
        </TextHighlighter>
        <SvgIcon icon="bell" title="通知" />
      </Row>
      <Row what="右键菜单">
        <Button
          id="menu"
          onContextMenu={(event) => Menu.show(event, { options: actions }, (one) => setPicked(one.title))}
        >
          右键点击
        </Button>
        <output id="picked">{picked}</output>
      </Row>
      <Row what="进度与数量">
        {['blue', 'green', 'yellow', 'error'].map((type, at) => (
          <ProgressBar key={type} type={type} progress={at * 30 + 12.345} decimalNumber={at} style={{ width: 130 }} />
        ))}
        <Badge count={3}>
          <Button>消息</Button>
        </Badge>
        <Badge count={1200}>
          <Button>通知</Button>
        </Badge>
      </Row>
      <Row what="遮罩">
        <Veil loading={isLoading} className="show-panel">
          <Figures />
        </Veil>
        <Veil stale="行情中断，为 10:32:05 的价格" className="show-panel">
          <Figures />
        </Veil>
        <Button onClick={() => setLoading(!isLoading)}>切换</Button>
        <Button onClick={() => GlobalLoader.show({ closeable: true, timeout: 3000 })}>整页</Button>
      </Row>
    </>
  );
}

function Figures() {
  // The price text is also the key, so the entries must differ from one another.
  return ['1,482.60', '1,482.35', '1,481.90'].map((price) => (
    <p key={price} style={{ color: 'var(--tm-up)' }}>
      {price}
    </p>
  ));
}
