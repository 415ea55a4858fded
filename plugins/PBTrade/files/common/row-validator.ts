// What is asked of the rows of order files, in order. The first check that fails tells its message.

/** A message, or one for each of several rows. */
export type Finding = string | readonly string[];

/** Whether a value passes; `argument` stands behind the ":" of the check's name. */
export type RowCheck = (value: string, argument: string) => boolean;

export class RowValidator {
  private readonly steps: (() => Finding)[] = [];

  constructor(private readonly checks: Readonly<Record<string, RowCheck>> = plainChecks) {}

  /** `check` is a name as in "isNonEmpty" or "maxLength:255". */
  add(value: string, check: string, message: Finding | (() => Finding)): this {
    const [name = '', argument = ''] = check.split(':', 2);
    const passes = this.checks[name];
    if (!passes) throw new Error(`no check ${name}`);
    this.steps.push(() => {
      if (passes(value, argument)) return '';
      return typeof message === 'function' ? message() : message;
    });
    return this;
  }

  /** What the first failing check says, '' when all pass. */
  start(): Finding {
    for (const step of this.steps) {
      const found = step();
      if (found.length) return found;
    }
    return '';
  }
}

const number = /^\d+(\.\d+)?$/;

/** Numbers are written plainly: no sign, no blanks, no "1e3". */
export const plainChecks = {
  isNonEmpty: (value) => value !== '',
  maxLength: (value, most) => value.length <= Number(most),
  /** Goes into a result file as it stands, where a comma or a line break would begin another value. */
  isLegalString: (value) => !/[\p{Cc},]/u.test(value),
  isNumber: (value) => number.test(value),
  isPositive: (value) => number.test(value) && Number(value) > 0,
  isOneOf: (value, known) => known.split(' ').includes(value),
  /** Where it is known already what is wrong. */
  isNever: () => false,
} as const satisfies Record<string, RowCheck>;
