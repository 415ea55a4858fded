/*
 * Draws the screen on which a user picks an organisation and a fee, and gives single ETFs a
 * minimum and a rate that differ from the common ones. State is kept in one store made at module
 * level: the components read it while they render, and their handlers call its methods, so edits
 * aren't lost when the page is mounted again. Adding, importing, changing and removing funds alter
 * only the store until they are saved. Switching organisation or fee, or leaving the plugin, asks
 * first while something is unsaved.
 */
import { CacheStore, host, User } from '@ob/renderer';
import { MENU_PLUGINS_ID, PB_LBM, textOf } from '@ob/trade';
import {
  Button,
  confirm,
  Empty,
  FileImportControl,
  FormRow,
  Icon,
  NumberField,
  Popup,
  type Security,
  Select,
  StandardIcon,
  StockInput,
  TemplateLink,
  TextField,
  toast,
  Veil,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { tablesOf } from '../../common/screen-store';
import { screenHost } from '../../page/screen-host';
import { checkFile, decimals, EtfFeeStore, isAmount, type NamedFund, tradedCode, validFunds } from '../common/etf-fees';
import { OverwriteWarning } from '../common/overwrite-warning';
import './etf-fees.css';

const TEMPLATE = 'ETF费率列表文件模板';

const etfFeeRateStore = new EtfFeeStore({
  ...screenHost,
  // Trading states are asked for in one call and matched by position: known[at] has to belong to
  // codes[at]. The keys join market and code, so equal codes of two markets stay apart.
  async funds() {
    // An answer without a first table gives an empty list. A failed query isn't caught here and
    // reaches the store.
    const [rows = []] = await tablesOf(screenHost, PB_LBM.QUERY_ETF_BASE_INFO, {});
    const codes = rows.map((row) => ({ market: textOf(row['market']), stkcode: tradedCode(row) }));
    const known = await CacheStore.getStocksAsync(codes);
    const states = new Map(codes.map(({ market, stkcode }, at) => [`${market}:${stkcode}`, known[at]?.trdid]));
    // A security that the cache doesn't know has undefined as its state, and validFunds gets it
    // like that.
    return validFunds(rows, (market, code) => states.get(`${market}:${code}`));
  },
});
/**
 * The user id is read at each question, not when the module is loaded. One instance serves all
 * imports of a run, because it remembers that the user was told.
 */
const warning = new OverwriteWarning(screenHost, () => User.PB_USERINFO.uid);

const tell = (message: string) => void confirm({ title: '提示', message, cancelText: '' });

/** A file takes the place of all that is named. */
async function mayOverwrite(): Promise<boolean> {
  // The warning counts as told once the stored setting could be read, even if the user then
  // cancels, so a second import in the same run goes on without a question.
  if (!(await warning.isWanted())) return true;
  return confirm({ title: '提示', message: '文件导入后将覆盖已有全部指定费率', confirmText: '确认' });
}

/**
 * canImportData is both the verdict and the rows. Without it the store stays as it was and the
 * popup only tells the result; with it the popup adds that the fees still have to be saved.
 */
function takeFile(rows: Parameters<typeof checkFile>[0]): void {
  const { canImportData, kind, popupContent } = checkFile(rows, etfFeeRateStore.validETFBaseInfo);
  if (canImportData) etfFeeRateStore.replace(canImportData);
  Popup.show({
    ...{ title: '提示', className: 'Standard', buttons: ['确认'], force: true, onBtnClick: () => true },
    content: (
      <p className="etf-fee-result">
        {StandardIcon[kind]}
        {popupContent}
        {canImportData && '。费率尚未生效，请核对后点击“保存”'}
      </p>
    ),
  });
}

/**
 * The store answers with a text when it refuses and with nothing when it has saved, so a truthy
 * result is shown as the reason.
 */
async function save(): Promise<void> {
  const refusal = await etfFeeRateStore.save();
  if (refusal) tell(refusal);
  else toast({ type: 'success', content: '指定费率已保存' });
}

/**
 * Without changes this is true at once and no dialog opens.
 */
const mayLeave = async (message: string) => !etfFeeRateStore.isChanged || confirm({ message });

/** Whatever isn't saved belongs to what is chosen now. */
async function leave(go: () => void): Promise<void> {
  // The selects take their value from the store, so when the user refuses, go isn't run and the
  // old choice stays.
  if (await mayLeave('指定费率尚未保存，切换后修改将丢失')) go();
}
const LEAVING = '指定费率尚未保存，离开后修改将丢失，是否离开？';
// Registered once, when the module is loaded, and owned by the plugin rather than by the page.
// When the user has already agreed to leave, he isn't asked a second time.
host.pluginStore
  .ownedBy(MENU_PLUGINS_ID.OpManager)
  .add(host.wayOut.guard(({ isAgreed }) => isAgreed || mayLeave(LEAVING)));

/**
 * Given back to the input to empty it after a fund was added.
 */
const none: Security = { stkcode: '', market: '', name: '' };

const ETFFeeRateEditor = observer(function ETFFeeRateEditor({ isReadOnly }: { isReadOnly: boolean }) {
  // These have to be read during render: observer redraws only for what is read there.
  const { rows, shown, searched, isRepeated } = etfFeeRateStore;
  const [stock, setStock] = useState(none);
  const { options } = etfFeeRateStore;
  return (
    <>
      <div className="tm-form">
        <FormRow label="指定费率" group>
          <StockInput
            aria-label="添加ETF代码"
            placeholder="添加ETF代码"
            maxLength={8}
            disabled={isReadOnly}
            optionArr={options}
            value={stock}
            onInputStock={(chosen: Security) => {
              // An empty code never reaches add. If add takes the fund, the input is emptied for
              // the next one; otherwise it keeps what was entered, so the user can see and correct
              // it.
              const isNew = Boolean(chosen.stkcode) && etfFeeRateStore.add(chosen.market, chosen.stkcode);
              setStock(isNew ? none : chosen);
            }}
            width={190}
          />
          <FileImportControl
            disabled={isReadOnly}
            option={{ allowFileTypeArr: ['csv'], allowFileHeader: ['market', 'stkcode', 'min', 'rate'] }}
            before={mayOverwrite}
            onChange={({ data }) => takeFile(data)}
            onError={tell}
          />
          <TemplateLink name={TEMPLATE} text="模板下载" tip={`点击下载${TEMPLATE}`} />
          {isRepeated && (
            <span className="fault" role="alert">
              该ETF已指定费率
            </span>
          )}
        </FormRow>
      </div>
      <header>
        <h3>已指定ETF({rows.length})</h3>
        <TextField
          aria-label="已指定ETF搜索"
          placeholder="已指定ETF搜索"
          disabled={!rows.length}
          value={searched}
          suffix={<Icon name="search" />}
          onChange={({ target }) => etfFeeRateStore.search(target.value)}
        />
      </header>
      <div className="named">
        <table>
          <thead>
            <tr>
              <th>ETF代码</th>
              <th>ETF名称</th>
              <th>最低费用(元)</th>
              <th>费率(%)</th>
              <th>操作</th>
            </tr>
          </thead>
          <tbody>
            {shown.map((fund) => (
              <FundRow key={fund.kid} {...{ fund, isReadOnly }} />
            ))}
          </tbody>
        </table>
        {!shown.length && <Empty title={rows.length ? '没有匹配的ETF' : '暂无指定费率的ETF'} />}
      </div>
    </>
  );
});

/**
 * Each name serves as a property of the fund, a key of decimals and the field that is changed. The
 * order has to match the headings of the table.
 */
const fields = [
  ['min', '最低费用'],
  ['rate', '费率'],
] as const;

/**
 * This is no observer and redraws with its parent, so a changed fund has to show itself to
 * ETFFeeRateEditor through the list of shown funds.
 */
function FundRow({ fund, isReadOnly }: { fund: NamedFund; isReadOnly: boolean }) {
  // Changes and removal go by kid, not by position, because a search may hide some of the rows.
  const { kid, stkcode, name } = fund;
  return (
    <tr>
      <td>{stkcode}</td>
      <td>{name}</td>
      {fields.map(([field, label]) => (
        <td key={field}>
          <NumberField
            aria-label={`${stkcode}${label}`}
            decimals={decimals[field]}
            value={fund[field]}
            disabled={isReadOnly}
            invalid={!isAmount(fund[field], decimals[field])}
            onChange={(value) => etfFeeRateStore.change(kid, { [field]: value })}
          />
        </td>
      ))}
      <td>
        <Button kind="link" className="danger" disabled={isReadOnly} onClick={() => etfFeeRateStore.remove(kid)}>
          删除
        </Button>
      </td>
    </tr>
  );
}

/** What ETF arbitrage costs the clients of an organisation. */
export default observer(function EtfFees() {
  const { selectedOrg, selectedFee, fees, fault, isLoading, isSaving, isChanged } = etfFeeRateStore;
  const orgs = screenHost.organisations().map(({ orgid, orgname }) => ({ value: orgid, label: orgname }));
  // The list is built anew in each render, so first is a new object each time and the effect runs
  // again. The check of selectedOrg makes it do nothing once an organisation is chosen, which also
  // keeps the choice when the page is mounted again.
  const [first] = orgs;
  useEffect(() => {
    if (!etfFeeRateStore.selectedOrg && first) void etfFeeRateStore.updateOrg(first.value);
  }, [first]);
  // Ids are compared as texts, since the select works with texts. Without a match the common fee
  // isn't shown and nothing can be edited.
  const fee = fees.find(({ feeid }) => textOf(feeid) === selectedFee);
  // Holds back the editor, the choice of fee and saving. The choice of organisation isn't bound to
  // it, so after a failed query the user can still go to another one.
  const isReady = Boolean(fee) && !isLoading && !fault;
  const reload = () => void etfFeeRateStore.updateOrg(selectedOrg);
  return (
    <div className="etf-fees">
      <div className="chosen">
        <FormRow label="机构">
          <Select
            options={orgs}
            value={selectedOrg}
            disabled={isSaving}
            onChange={(orgid) => void leave(() => void etfFeeRateStore.updateOrg(orgid))}
          />
        </FormRow>
        <FormRow label="费用">
          <Select
            options={fees.map(({ feeid, feename }) => ({ value: textOf(feeid), label: textOf(feename) }))}
            value={selectedFee}
            disabled={!isReady || isSaving}
            onChange={(feeid) => void leave(() => etfFeeRateStore.updateFee(feeid))}
          />
        </FormRow>
        {fee && (
          <span className="common">
            其他ETF：最低{textOf(fee['min'])}元，费率{textOf(fee['rate'])}%
          </span>
        )}
        <Button kind="main" busy={isSaving} disabled={!isReady || !isChanged} onClick={() => void save()}>
          保存
        </Button>
      </div>
      {fault ? (
        <Empty title={`费率查询失败：${fault}`}>
          <Button onClick={reload}>重试</Button>
        </Empty>
      ) : (
        <Veil className="editor" loading={isLoading} tip="费率加载中...">
          <ETFFeeRateEditor isReadOnly={!isReady || isSaving} />
        </Veil>
      )}
    </div>
  );
});
