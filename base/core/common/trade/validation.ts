/** One rule of a form and what it found. A rule without `isError` tells by `isValid`. */
export interface Validator {
  /** A test runs only when no error stands before it. */
  readonly isError?: boolean | (() => boolean);
  readonly isValid?: boolean;
  readonly errorMsg?: string | (() => string);
  readonly errorField?: string;
  /** A warning: it is told, and the order may go out all the same. */
  readonly shouldDoOrder?: boolean;
}

export interface ValidationSummary {
  errorMsg: string;
  errorField: string;
  hasError: boolean;
  /** The order may go out all the same. */
  shouldDoOrder: boolean;
}

/**
 * The first error of a form, of those rules that the filter keeps. Where nothing but warnings is left, it is the first of
 * these: a warning never hides an error that comes after it.
 */
export function summarizeValidation(
  validators: readonly Validator[],
  { filter = () => true }: { filter?: (validator: Validator) => boolean } = {},
): ValidationSummary {
  let failed: Validator | undefined;
  for (const validator of validators) {
    if ((failed && validator.shouldDoOrder) || !filter(validator) || !fails(validator)) continue;
    failed = validator;
    if (!validator.shouldDoOrder) break;
  }
  if (!failed) return { errorMsg: '', errorField: '', hasError: false, shouldDoOrder: true };
  const { errorMsg = '', errorField = '', shouldDoOrder = false } = failed;
  return {
    errorMsg: typeof errorMsg === 'function' ? errorMsg() : errorMsg,
    errorField,
    hasError: true,
    shouldDoOrder,
  };
}

function fails({ isError, isValid }: Validator): boolean {
  return typeof isError === 'function' ? isError() : (isError ?? !isValid);
}

/** Nothing was filled in. Zero is something. */
export function isBlankValue(value: unknown): boolean {
  return value === undefined || value === null || value === '';
}
