import { buildStkid, type Form, numberOf, PB_LBM, type SpecOf, type TradeRow, textOf } from '@ob/trade';
import { accountChoices, choicesOf, organisationChoices, unitOf } from '../../common/record-rows';
import { RecordEdit, type RecordField } from '../../common/screen-store';
import type { TaskHost } from '../../tasks/common/trade-tasks';
import { type BillField, billFields, billParts, billRecord, isOfType } from './bill-fields';

/** The fields by their names, as texts; the security is one value. */
export type BillForm = Record<string, unknown> & { tradetype: string };

const controls = {
  text: 'text',
  code: 'select',
  money: 'number',
  price: 'price',
  percent: 'number',
  time: 'time',
} as const;
/** More than lists show: what is typed is what is meant. */
const DECIMALS = 8;

function fieldOf(field: BillField, host: TaskHost): SpecOf<BillForm, Form<BillForm>> {
  const { name, label, kind, codes = {}, necessary, suffix } = field;
  const isAmount = kind === 'money' && Boolean(necessary);
  const unit = kind === 'percent' ? '%' : suffix;
  return {
    ...{ name, label, kind: controls[kind] },
    ...(necessary && { required: necessary }),
    hidden: (form: Form<BillForm>) => !isOfType(field, form.$('tradetype').value),
    validators: [(value: unknown) => isAmount && numberOf(value) === 0 && necessary],
    props: (form: Form<BillForm>) => {
      if (kind === 'code') return { options: choicesOf(codes) };
      if (kind === 'text' || kind === 'time') return {};
      const counted = name === 'matchqty' ? unitOf(host, form.$('stock').value as '') : unit;
      return { decimals: DECIMALS, minus: true, unit: counted };
    },
  } as SpecOf<BillForm, Form<BillForm>>;
}

/** A bill that is corrected. What nobody touches is sent as the firm told it, with all its figures. */
export function billEdit(host: TaskHost, bill: TradeRow): RecordEdit<BillForm> {
  const type = textOf(bill['tradetype']);
  const others = new Set(billFields.filter((field) => !isOfType(field, type)).map(({ name }) => name));
  const raw = Object.fromEntries(Object.entries(bill).filter(([name]) => !others.has(name)));
  const stock = { market: textOf(raw['market']), stkcode: textOf(raw['stkcode']), name: textOf(raw['stkname']) };
  const offered = (form: Form<BillForm>) => {
    const orgid = textOf(form.$('orgid').value);
    return accountChoices(host, orgid ? [orgid] : []);
  };
  const isOwn = ({ market, stkcode }: typeof stock) => market === stock.market && stkcode === stock.stkcode;
  return new RecordEdit<BillForm>({
    raw,
    fields: [
      {
        ...{ name: 'orgid', label: '所属机构', kind: 'select', required: '请选择所属机构' },
        props: { options: organisationChoices(host) },
      },
      {
        ...{ name: 'fundacct', label: '资金账号', kind: 'select', required: '请选择资金账号' },
        props: (form) => ({ options: offered(form) }),
      },
      {
        name: 'stock',
        label: '标的代码',
        kind: 'security',
        value: stock,
        required: '请输入标的代码',
        props: { maxLength: 10 },
      },
      ...billFields.map((field) => fieldOf(field, host)),
    ],
    observers: [
      {
        of: ['stock'],
        run(form) {
          const chosen = form.$('stock').value as typeof stock | '' | undefined;
          if (!chosen) return;
          const security: TradeRow | undefined = host.security(chosen);
          // options, which say nothing of it, are traded in yuan
          const currency = security && (textOf(security['money_type']) || '0');
          // who enters the same code again hasn't changed the currency
          form.set({ moneytype: textOf(isOwn(chosen) ? raw['moneytype'] : currency) });
        },
      },
      {
        of: ['orgid'],
        run(form) {
          if (!offered(form).some(({ value }) => value === form.$('fundacct').value)) form.set({ fundacct: '' });
        },
      },
    ],
    record: {
      ...{ orgid: {}, fundacct: {} },
      ...Object.fromEntries(billFields.map(({ name, kind }): [string, RecordField] => [name, billRecord[kind]])),
    },
    save(changes, values) {
      const chosen = values['stock'] as typeof stock;
      const stkid = isOwn(chosen) ? raw['stkid'] : buildStkid(chosen.market, chosen.stkcode);
      return host.ask(PB_LBM.INVESTTRADE_MANAGER, requestOf({ ...raw, ...changes, stkid }), false);
    },
  });
}

/** What all kinds have stands on top, the rest in the record of the kind. */
export function requestOf(bill: TradeRow): TradeRow {
  const type = textOf(bill['tradetype']);
  const told = (fields: readonly BillField[]) => Object.fromEntries(fields.map(({ name }) => [name, bill[name]]));
  const own = billFields.filter((field) => field.tradetype && isOfType(field, type));
  const { tradesno, stkid, tradedate, orgid, fundacct, direction, hedgeflag } = bill;
  return {
    ...{ cmd: 'U', tradesno, stkid, tradedate, orgid, fundacct, direction, hedgeflag },
    ...told(billFields.filter(({ tradetype }) => !tradetype)),
    ...(billParts[type] && { [billParts[type]]: told(own) }),
  };
}
