import { Emitter, type Event, type TradeRow, textOf } from '@ob/trade';
import { type AgreementType, contractSno } from './contracts';

/** Something was asked for about a contract today. */
export interface OperatedMark {
  readonly projectId: string;
  readonly contractSno: string;
}

/** Where marks are kept. One process writes them, one after the other, and tells every window. */
export interface MarkKeeper {
  /** The day and the user whose they are. */
  scope(): string;
  load(type: AgreementType): Promise<readonly OperatedMark[]>;
  mark(type: AgreementType, mark: OperatedMark): Promise<void>;
  onMark(listener: (type: AgreementType, mark: OperatedMark) => void): void;
}

const keyOf = ({ projectId, contractSno: sno }: OperatedMark) => `${projectId}:${sno}`;

export const markOf = (contract: TradeRow): OperatedMark => ({
  projectId: textOf(contract['projectid']),
  contractSno: contractSno(contract),
});

/** The contracts of each business that were operated today, from any window, before and after a restart. */
export class OperatedContracts {
  private readonly marks = new Map<string, Set<string>>();
  private readonly changed = new Emitter<AgreementType>();
  readonly onChange: Event<AgreementType> = this.changed.event;

  constructor(private readonly keeper: MarkKeeper) {
    keeper.onMark((type, mark) => this.take(type, [mark]));
  }

  has(type: AgreementType, contract: TradeRow): boolean {
    return this.of(type).has(keyOf(markOf(contract)));
  }

  async markOperatedAgreement(type: AgreementType, mark: OperatedMark): Promise<void> {
    // it was operated, whether or not that can be written down
    this.take(type, [mark]);
    await this.keeper.mark(type, mark);
  }

  private of(type: AgreementType): Set<string> {
    const scope = `${this.keeper.scope()}:${type}`;
    const known = this.marks.get(scope);
    if (known) return known;
    const marks = new Set<string>();
    this.marks.set(scope, marks);
    void this.keeper.load(type).then((kept) => this.take(type, kept));
    return marks;
  }

  private take(type: AgreementType, marks: readonly OperatedMark[]): void {
    const known = this.of(type);
    const count = known.size;
    for (const mark of marks) known.add(keyOf(mark));
    if (known.size > count) this.changed.fire(type);
  }
}
