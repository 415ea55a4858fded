import { numberOf, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import type { Project } from '../seed-projects';

// What an account's holdings are sorted into. Each account has one combination that orders go to unless they say otherwise.

interface Relation {
  readonly combid: number;
  defaultflag: string;
  arbidefaultflag: string;
}

const combinations = ['默认组合', '套利组合', '对冲组合', '打新组合', '备用组合'].map((combname, at) => ({
  ...{ combid: at + 1, combname, orgid: '1001', status: '1' },
}));

export class Combinations {
  private readonly relations: Map<number, Relation[]>;

  constructor(projects: readonly Project[]) {
    const first = () => ({ combid: 1, defaultflag: '1', arbidefaultflag: '0' });
    this.relations = new Map(
      projects.map(({ projectid }) => [projectid, [first(), { combid: 2, defaultflag: '0', arbidefaultflag: '1' }]]),
    );
  }

  /** Of the firm, whoever uses them. */
  get all(): readonly TradeRow[] {
    return combinations;
  }

  /** Which of them an account has. */
  of(projectid: number): readonly TradeRow[] {
    return (this.relations.get(projectid) ?? []).map((relation) => ({
      ...{ ...combinations.find(({ combid }) => combid === relation.combid), ...relation, projectid },
    }));
  }

  /** Relates one to an account (A), changes what it is there for (U), or takes it away (D). Answers why not, or ''. */
  relate({ action, projectid, combid, defaultflag, arbidefaultflag }: TradeRow): string {
    const id = numberOf(projectid);
    const own = this.relations.get(id);
    if (!own) return `资产单元${textOf(projectid)}不存在`;
    const comb = numberOf(combid);
    if (!combinations.some((one) => one.combid === comb)) return `组合${textOf(combid)}不存在`;
    const known = own.find((one) => one.combid === comb);
    if (action === 'A' ? known : !known) return action === 'A' ? '组合关系已存在' : '组合关系不存在，可能已被删除';
    if (action === 'D') {
      if (known?.defaultflag === '1') return '不能删除默认组合';
      this.relations.set(
        id,
        own.filter((one) => one !== known),
      );
      return '';
    }
    const relation = { combid: comb, defaultflag: flagOf(defaultflag), arbidefaultflag: flagOf(arbidefaultflag) };
    const isCleared = known?.defaultflag === '1' && relation.defaultflag !== '1';
    if (isCleared) return '请设置新的默认组合';
    const others = own
      .filter((one) => one !== known)
      .map((one) => ({
        combid: one.combid,
        defaultflag: relation.defaultflag === '1' ? '0' : one.defaultflag,
        arbidefaultflag: relation.arbidefaultflag === '1' ? '0' : one.arbidefaultflag,
      }));
    this.relations.set(id, [...others, relation]);
    return '';
  }
}

const flagOf = (value: unknown): string => (textOf(value) === '1' ? '1' : '0');
