import {
  bsFlagConst,
  type Disposable,
  Form,
  GSDT_DIRECTIONCTRL,
  marketType,
  PriceMode,
  passwordServices,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { AccountSelection, RowOutcome } from '../../order-entry/common/contracts';
import type { SelectedAccount } from '../../rules/common/order-form';
import { untickServed } from './universal-requests';
import type { Choice } from './universal-trade-store';

// Who votes on the exchange's own pages has a password there. It becomes valid, or void, by the purchase of a code that is
// no security: the price says which of the two is meant, and the quantity is the number that the exchange gave the investor.

const SERVICE = { market: marketType.sz, stkcode: '369999', stkName: '密码服务' };
const ACTIVATE = '1';
/** Any number above 1 will do for a password that is to be void. */
const NO_CODE = 2;

export interface PasswordServiceHost {
  readonly accounts: Pick<AccountSelection, 'accounts' | 'untick'>;
  send(rows: readonly TradeRow[], params: TradeRow, told: readonly Choice[]): Promise<readonly RowOutcome[]>;
}

export class PasswordServiceStore {
  readonly form: Form;
  readonly bsflag = bsFlagConst.MMFWJH;
  readonly market = SERVICE.market;
  readonly buttons = ['提交'];

  constructor(private readonly host: PasswordServiceHost) {
    const options = Object.entries(passwordServices).map(([value, { text: label }]) => ({ value, label }));
    this.form = new Form({
      fields: [
        { name: 'operation', label: '操作', kind: 'radio', value: ACTIVATE, props: { joined: true, options } },
        {
          ...{ name: 'code', label: '激活校验码', required: true, hidden: () => !this.isActivation },
          props: { maxLength: 4, placeholder: this.activationCodeTips },
          validators: [(code) => !(/^\d{4}$/.test(textOf(code)) && Number(code) > 0) && '激活校验码为4位数字'],
        },
      ],
      onSubmit: () => this.place(),
    });
  }

  get isActivation(): boolean {
    return this.form.$('operation').value === ACTIVATE;
  }

  get activationCodeTips(): string {
    return '深交所给出的4位数字';
  }

  get funds(): readonly SelectedAccount[] {
    return this.host.accounts.accounts;
  }

  get orderData(): readonly TradeRow[] {
    const { operation, code } = this.form.values;
    return this.funds.map(({ asset: { projectid } }) => ({
      ...{ ...SERVICE, projectid, bsflag: this.bsflag, pricemode: PriceMode.LIMIT_PRICE },
      ...{ price: Number(operation), qty: this.isActivation ? Number(code) : NO_CODE },
    }));
  }

  get instrParam(): TradeRow {
    return { bsflagctrl: GSDT_DIRECTIONCTRL.ONLYBUY };
  }

  watch(): Disposable {
    return { dispose() {} };
  }

  recheck(): void {}

  private async place(): Promise<void> {
    const { form, host, orderData, instrParam } = this;
    if (!orderData.length) return form.invalidate('请勾选下单账户');
    const { operation, code } = form.values;
    const told = [
      { label: '操作', value: passwordServices[textOf(operation)]!.text },
      ...(this.isActivation ? [{ label: '激活校验码', value: textOf(code) }] : []),
    ];
    // another press has to ask for something
    if (untickServed(host.accounts, await host.send(orderData, instrParam, told))) form.init();
  }
}
