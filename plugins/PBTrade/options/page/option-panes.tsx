/*
 * Draws what stands around the option order form: recent and followed contracts, the settings for
 * splitting, and the star that follows a contract. Nothing is stored here; the components read the
 * current user's desk when they draw, and clicks call its methods. A chosen item passes through
 * contractOf before it reaches the form. The plain buttons are taken out of the tab order, so that
 * the Tab key passes them by.
 */
import { Dict } from '@ob/trade';
import { Checkbox, classes, Icon, NumberField, ToolTip } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { OrderModel } from '../../order-entry/common/order-model';
import { type FocusItem, fullName } from '../common/focus-list';
import type { SplitSetting } from '../common/split-orders';
import { contractOf } from './contracts';
import { focusItemOf, optionDesk } from './option-desk';
import './option-panes.css';

// Beside the order form for options: contracts that the user comes back to, and how his large orders are split.

export interface FocusListSectionProps {
  /**
   * Also the section's accessible name.
   */
  title: string;
  /**
   * No exchange and code may occur twice, since the two together are the key of a row.
   */
  list: readonly FocusItem[];
  /** Its items go one by one. */
  clearable?: boolean;
  /**
   * Added to the section's own classes.
   */
  className?: string;
  /**
   * Offered whenever the list has items, whatever clearable says.
   */
  onClearAll(): void;
  /**
   * Reached only while clearable is on. Without a handler the button for removing shows but does
   * nothing.
   */
  onClearItem?(item: FocusItem, index: number): void;
  onSelected(item: FocusItem): void;
}

/**
 * Knows nothing of the desk: it draws the list it is given and reports the clicks, which lets both
 * lists share it. Single items can be removed unless the caller turns that off.
 */
export function FocusListSection(props: FocusListSectionProps) {
  const { title, list, clearable = true, className, onClearAll, onClearItem, onSelected } = props;
  return (
    <section className={classes('tm-section focus-list', className)} aria-label={title}>
      <header>
        <b>{title}</b>
        {list.length > 0 && (
          <button type="button" className="clear" tabIndex={-1} onClick={onClearAll}>
            清空
          </button>
        )}
      </header>
      <ul>
        {list.length === 0 && <li className="none">无数据</li>}
        {list.map((item, index) => (
          <li key={`${item.exchange}${item.code}`} title={fullName(item)}>
            <button type="button" tabIndex={-1} onClick={() => onSelected(item)}>
              <i />
              {item.name} {item.code}
            </button>
            {clearable && (
              <button
                type="button"
                className="tm-icon-button"
                tabIndex={-1}
                title={`移除 ${item.code}`}
                onClick={() => onClearItem?.(item, index)}
              >
                <Icon name="close" size={12} />
              </button>
            )}
          </li>
        ))}
      </ul>
    </section>
  );
}

/** The contracts that were ordered last, and those that are followed. */
export const StockOptionFocusList = observer(function StockOptionFocusList(props: { onSelect(item: FocusItem): void }) {
  // Looked up at each drawing, so another user's lists appear once this is drawn again. Recent
  // contracts can only be cleared together, followed ones also singly.
  const { recent, followed } = optionDesk();
  return (
    <>
      <FocusListSection
        {...{ title: '最近', list: recent.items, clearable: false }}
        onClearAll={() => recent.clear()}
        onSelected={props.onSelect}
      />
      <FocusListSection
        {...{ title: '关注', list: followed.items }}
        onClearAll={() => followed.clear()}
        onClearItem={(item) => followed.remove(item)}
        onSelected={props.onSelect}
      />
    </>
  );
});

const help = '委托数量超过“每单”时，按该数量拆成多笔，依次间隔发送。重新加载或退出终端后，未发送的部分不再发送。';

/**
 * Gives each setting that isn't disabled a row of its own. Being an observer, it is drawn again
 * when observable settings that it reads here change.
 */
export const SplitOrderSettingsPanel = observer(function SplitOrderSettingsPanel() {
  const { split } = optionDesk();
  return (
    <section className="tm-section split-settings" aria-label="拆单设置">
      <header>
        <b>拆单设置</b>
        <ToolTip title={help}>
          <Icon name="info" size={14} />
        </ToolTip>
      </header>
      <div>
        {Object.values(split.config)
          .filter(({ disabled }) => !disabled)
          .map((setting) => (
            <SplitItem key={setting.type} setting={setting} />
          ))}
      </div>
    </section>
  );
});

/**
 * Not an observer itself: it is drawn again along with the panel above, so a change that the panel
 * doesn't notice wouldn't show here.
 */
function SplitItem({ setting }: { setting: SplitSetting }) {
  const { type, checked, unit, interval, tradeLimit } = setting;
  const { split } = optionDesk();
  // A price mode that the dictionary doesn't have leaves the name out, and the labels then read
  // just 拆单.
  const mode = Dict.price_mode[type] ?? '';
  // With a limit of 50 the first reads 单笔不得超过50张. These only inform: the fields pass on the text
  // as typed, and it is for the split settings to deal with it.
  const [largest, longest] = [
    `交易所${mode}单笔不得超过${tradeLimit.maxOrderNum}张`,
    `间隔不得超过${tradeLimit.maxInterval}毫秒`,
  ];
  return (
    <fieldset className={classes(!checked && 'not-checked')}>
      <Checkbox checked={checked} onChange={(isOn) => split.toggleChecked(type, isOn)}>
        {mode}拆单：
      </Checkbox>
      <label>
        每单
        <NumberField
          name={`unit-${type}`}
          value={String(unit)}
          disabled={!checked}
          unit="张"
          onChange={(text) => split.onChangeUnit(type, text)}
        />
      </label>
      <small title={largest}>{largest}</small>
      <label>
        分单间隔
        <NumberField
          name={`interval-${type}`}
          value={String(interval)}
          disabled={!checked}
          unit="毫秒"
          onChange={(text) => split.onChangeInterval(type, text)}
        />
      </label>
      <small title={longest}>{longest}</small>
    </fieldset>
  );
}

/** Below the accounts. */
export function OptionPanes({ order }: { order: OrderModel; height: number }) {
  const choose = (item: FocusItem) => {
    // A kept item may outlast its contract, so it is looked up among those loaded now and not
    // trusted as it is.
    const contract = contractOf(item);
    // Marks the stock field and leaves the rest of the form alone, so the contract chosen before
    // stays.
    if (!contract) return order.form.invalidate(`${item.name} ${item.code} 已不在交易`, 'stock');
    // The whole contract goes in, not the list's item, which has only a name, a code and an
    // exchange. Then the cursor moves on to the quantity.
    order.form.set({ stock: contract });
    order.form.focus('num');
  };
  return (
    <div className="option-panes">
      <StockOptionFocusList onSelect={choose} />
      <SplitOrderSettingsPanel />
    </div>
  );
}

/** Behind the name of the contract that is ordered. */
export const FollowButton = observer(function FollowButton({ order }: { order: OrderModel }) {
  const { followed } = optionDesk();
  // Without a contract there is nothing to follow, and focusItemOf needs one.
  if (!order.stock) return null;
  // Built by the same function as the recent items, so that one contract has the same exchange and
  // code in both lists.
  const item = focusItemOf(order.stock);
  // This one value decides the star, the title and what a click does, so the three agree.
  const isFollowed = followed.has(item);
  return (
    <button
      type="button"
      className={classes('follow', isFollowed && 'followed')}
      tabIndex={-1}
      aria-pressed={isFollowed}
      title={isFollowed ? '取消关注' : '关注该合约'}
      onClick={() => (isFollowed ? followed.remove(item) : followed.add(item))}
    >
      {isFollowed ? '★' : '☆'}
    </button>
  );
});
