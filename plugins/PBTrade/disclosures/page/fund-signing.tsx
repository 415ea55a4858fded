import { AgreementFrame, requestSign } from '@ob/renderer';
import {
  actionInMap,
  bsFlagConst,
  buildStkid,
  PBDicts as F,
  marketType,
  PB_LBM,
  PB_MENU,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Checkbox, classes, Loader, Popup, ShowMessageBox, TabStrip } from '@ob/ui';
import { autorun } from 'mobx';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { type FundInstr, FundSigning, steps } from '../common/fund-signing';
import './fund-signing.css';

/** Who registers each fund, by the fund's id, and what they are called. */
interface Registrars {
  readonly prodtanoMap: ReadonlyMap<string, string>;
  readonly taCompanies: ReadonlyMap<string, string>;
}
let known: Registrars | undefined;

async function loadRegistrars(): Promise<Registrars> {
  if (known) return known;
  const [funds, companies] = await Promise.all([ask(PB_LBM.QUERY_PRODTANO), ask(PB_LBM.FUND_COMPANY_QUERY)]);
  const fault = [funds, companies].find(({ errcode }) => errcode);
  if (fault) throw new Error(fault.errmsg);
  const mapOf = (rows: readonly TradeRow[], key: string, value: string) =>
    new Map(rows.map((row) => [textOf(row[key]), textOf(row[value])]));
  known = {
    prodtanoMap: mapOf(funds.data, 'stkid', 'prodta_no'),
    taCompanies: mapOf(companies.data, 'prodta_no', 'ta_name'),
  };
  return known;
}

/** What the companies have to know of an instruction. A conversion is about the fund that it ends in. */
function fundInstrOf(row: TradeRow, { prodtanoMap, taCompanies }: Registrars): FundInstr {
  const account = (tradeCacheStore.asset(row[F.FN_PROJECTID]) ?? {}) as TradeRow;
  const bsflag = textOf(row[F.FN_BSFLAG]);
  const stkcode = textOf(row[bsflag === bsFlagConst.JJZH ? F.FN_OTHERSTKCODE : F.FN_STKCODE]);
  const prodta_no = prodtanoMap.get(buildStkid(marketType.CW, stkcode)) ?? '';
  return {
    ...{ kid: row[F.FN_KID], custid: textOf(account['custid']), fundacct: textOf(account['fundacct']) },
    name: `${textOf(account['fundname'])}/${textOf(account['projectname'])}`,
    ...{ prodta_no, taCompany: taCompanies.get(prodta_no) ?? '' },
    actionin: (actionInMap as Readonly<Record<string, string>>)[bsflag] ?? '',
    ...{ stkcode, stktype: tradeCacheStore.stock(marketType.CW, stkcode)?.stktype ?? '' },
  };
}

const titles: Readonly<Record<number, string>> = {
  [PB_MENU.INSTR_APPROVAL]: '审批通过确认',
  [PB_MENU.FUND_MANAGEMENT]: '申购前确认',
};

/** Leads through all that has to be signed. For each instruction that may go on stands what its order carries. */
export async function approveExecConfirm(
  rows: readonly TradeRow[],
  menuid: number,
): Promise<ReadonlyMap<unknown, TradeRow>> {
  let registrars: Registrars;
  try {
    registrars = await loadRegistrars();
  } catch (error) {
    ShowMessageBox('提示', `基金登记机构信息加载失败，基金指令未处理：${error instanceof Error ? error.message : ''}`);
    return new Map();
  }
  const flow = new FundSigning(
    rows.map((row) => fundInstrOf(row, registrars)),
    { clock: systemClock, ask: requestSign },
  );
  let follow = () => {};
  await new Promise<void>((done) => {
    const popup = Popup.show({
      title: titles[menuid] ?? '执行通过确认',
      ...{ className: 'fund-signing', modal: true, force: true, style: { width: 680 } },
      buttons: buttonsOf(flow),
      isButtonDisabled: true,
      content: <Signing flow={flow} />,
      async onBtnClick(press) {
        if (flow.fault) return true;
        const isRetry = press === 1 && flow.result !== undefined;
        if (press !== 0 && press !== 'enter' && !isRetry) return true;
        await (isRetry ? flow.retry() : flow.next());
        return flow.isDone;
      },
      popupWillClose: () => done(),
    });
    follow = autorun(() => {
      popup.setButton(buttonsOf(flow));
      popup.setOkBtnDisabled(!flow.fault && !flow.mayGoOn);
    });
    void flow.next().finally(() => flow.isDone && popup.close());
  });
  follow();
  flow.dispose();
  return flow.signed;
}

function buttonsOf({ fault, result, secondsLeft }: FundSigning): string[] {
  if (fault) return ['关闭'];
  return [secondsLeft ? `下一步 (${secondsLeft})` : '下一步', ...(result ? ['重试'] : []), '取消'];
}

const Signing = observer(function Signing({ flow }: { flow: FundSigning }) {
  const { step, loadingTip, fault, result } = flow;
  return (
    <>
      <ol>
        {steps.map(({ caption }, at) => (
          <li key={caption} className={classes(at < step && 'done')} aria-current={at === step && 'step'}>
            {caption}
          </li>
        ))}
      </ol>
      {loadingTip ? (
        <Loader tip={loadingTip} />
      ) : fault ? (
        <p className="fault" role="alert">
          {fault}
        </p>
      ) : result ? (
        <div className="result" role="alert">
          <b>{result.title}</b>
          <p>{result.text}</p>
          <p className="fault">{result.failed}</p>
        </div>
      ) : (
        <Agreements key={step} flow={flow} />
      )}
    </>
  );
});

const Agreements = observer(function Agreements({ flow }: { flow: FundSigning }) {
  const { agreements, consent, subhead, isRead } = flow;
  const [chosen, choose] = useState(0);
  const shown = agreements[chosen] ?? agreements[0];
  if (!shown) return null;
  const title = textOf(shown['agree_title']);
  const content = textOf(shown['agree_content']);
  return (
    <>
      {subhead && <p>{subhead}</p>}
      {agreements.length > 1 && (
        <TabStrip
          label="协议"
          tabs={agreements.map((one, id) => ({ id, label: textOf(one['agree_title']) }))}
          value={agreements.indexOf(shown)}
          onChange={choose}
        />
      )}
      {textOf(shown['content_type']) === PDF && /^https?:\/\//.test(content) ? (
        <iframe className="agreement-text" title={title} src={content} referrerPolicy="no-referrer" />
      ) : (
        <AgreementFrame title={title} html={content} />
      )}
      {consent && (
        <Checkbox checked={isRead} onChange={(isOn) => flow.read(isOn)}>
          {consent}
        </Checkbox>
      )}
    </>
  );
});

const PDF = '3';
