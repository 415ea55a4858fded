import { buildStkid, type Form, ftHedgeFlag, numberOf, PB_LBM, type TradeRow, textOf, unitNameOf } from '@ob/trade';
import { exactStored, numberStored, RecordEdit } from '../../common/screen-store';
import { type AdviceType, type AgentHost, adviceType, directionsOf } from './trade-agent';

// The form of a request, and that of an intention: its account and its security are those of the request.

interface Security {
  readonly stkcode: string;
  readonly market: string;
  readonly name: string;
}

export interface AgentForm {
  advicename: string;
  projectid: string | number;
  stock: Security | '' | undefined;
  bsflag: string;
  adviceprice: string;
  adviceqty: string;
  begindate: string;
  deadline: string;
  remark: string;
}

export interface FormHost extends AgentHost {
  security(of: Security | '' | undefined): { stktype: string; stkcode: string; precision?: number } | undefined;
  /** As the list of accounts has them. */
  account(projectid: unknown): (TradeRow & { projectid: string | number }) | undefined;
}

interface Asked {
  readonly type: AdviceType;
  /** What is changed. Nothing for a new one. */
  readonly row?: TradeRow | undefined;
  /** Of an intention. */
  readonly request?: TradeRow | undefined;
}

const MOST_NAME = 30;

export function agentEdit(host: FormHost, { type, row, request }: Asked): RecordEdit<AgentForm> {
  const isRequest = type === adviceType.request;
  const about = row ?? request;
  const stock = about && {
    ...{ stkcode: textOf(about['stkcode']), market: textOf(about['market']), name: textOf(about['stkname']) },
  };
  const projectid = host.account(about?.['projectid'])?.projectid ?? '';
  const directions = (of: AgentForm['stock'], account: unknown, kind = type) =>
    directionsOf(host.security(of), host.isCredit(account), kind);
  const offered = (form: { $(name: 'stock' | 'projectid'): { value: unknown } }) =>
    directions(form.$('stock').value as AgentForm['stock'], form.$('projectid').value);
  // the same way may have another code there
  const asked = directions(stock, projectid, adviceType.request).find(({ value }) => value === request?.['bsflag']);
  const begun = directions(stock, projectid).find(({ label }) => label === asked?.label);
  // what the user has chosen is a word: its code depends on the security and the account
  let known = directions(stock, projectid);
  const title = isRequest ? '请求' : '意向';
  const today = host.businessDate();
  return new RecordEdit<AgentForm>({
    raw: row,
    fields: [
      {
        ...{
          name: 'advicename',
          label: `${title}名称`,
          required: `请输入${title}名称`,
          props: { maxLength: MOST_NAME },
        },
      },
      {
        ...{ name: 'projectid', label: '产品/账户', kind: 'account', value: projectid, required: '请选择产品/账户' },
        // whose intention it is: requests for one security differ in that alone
        ...{ disabled: !isRequest, hidden: !isRequest && !projectid },
      },
      {
        ...{ name: 'stock', label: '证券代码', kind: 'security', value: stock ?? '', required: '请输入证券代码' },
        disabled: !isRequest,
      },
      {
        ...{ name: 'bsflag', label: '方向', kind: 'select', required: '请选择方向' },
        value: begun?.value ?? textOf(request?.['bsflag']),
        props: (form) => ({
          options: offered(form),
          // options are among the securities, and can't be asked for here
          empty: form.$('stock').value ? '该证券没有可选方向' : '请先选择证券',
        }),
      },
      {
        ...{ name: 'adviceprice', label: '意向价格', kind: 'price', hidden: isRequest },
        props: (form) => ({
          ...{ decimals: host.security(form.$('stock').value)?.precision ?? 2, placeholder: '不限价' },
        }),
      },
      {
        ...{ name: 'adviceqty', label: `${title}数量`, kind: 'quantity', required: `请输入${title}数量` },
        validators: [(value: string) => !(numberOf(value) > 0) && `${title}数量应大于0`],
        props: (form) => ({ unit: unitNameOf(host.security(form.$('stock').value)?.stktype ?? '') }),
      },
      { name: 'begindate', label: '开始日期', kind: 'date', value: row ? '' : today },
      {
        ...{ name: 'deadline', label: '截止日期', kind: 'date', props: { placeholder: '不限' } },
        validators: [
          (value: string, form: Form<AgentForm>) =>
            Boolean(value) && value < form.$('begindate').value && '截止日期不能早于开始日期',
          (value: string) => Boolean(value) && value < today && '截止日期不能早于当前交易日',
        ],
      },
      { name: 'remark', label: '备注', kind: 'textarea', props: { maxLength: 100 } },
    ],
    observers: [
      {
        of: ['stock', 'projectid'],
        run(form) {
          // a code that is being typed is no security yet
          if (!form.$('stock').value) return;
          const options = offered(form);
          const chosen = known.find(({ value }) => value === form.$('bsflag').value)?.label;
          known = options;
          form.set({ bsflag: options.find(({ label }) => label === chosen)?.value ?? '' });
        },
      },
    ],
    record: {
      ...{ advicename: {}, bsflag: {}, remark: {} },
      ...{ adviceprice: numberStored, adviceqty: numberStored, begindate: exactStored, deadline: exactStored },
    },
    save(changes, { stock: chosen, projectid: account }) {
      const { market = '', stkcode = '' } = chosen || {};
      const params = {
        ...{
          ...changes,
          advicetype: type,
          // an intention is for the account of its request, whether this terminal knows it or not
          ...(isRequest
            ? { projectid: Number(account), fundid: numberOf(host.account(account)?.['fundid']) }
            : { projectid: numberOf(about?.['projectid']), fundid: numberOf(about?.['fundid']) }),
        },
        ...{ market, stkcode, stkid: buildStkid(market, stkcode), hedgeflag: ftHedgeFlag.spec },
        // a new intention has no number yet, and tells that of the request that it is for
        ...(about && { advicesno: about['advicesno'] }),
      };
      return host.ask(row ? PB_LBM.EDIT_AGENT_TRADE : PB_LBM.ADD_AGENT_TRADE, params, false);
    },
  });
}
