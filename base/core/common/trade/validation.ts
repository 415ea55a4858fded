/** One rule of a form and what it found. A rule without `isError` tells by `isValid`. */
export interface Validator {
  readonly isError?: boolean;
  readonly isValid?: boolean;
  readonly errorMsg?: string | (() => string);
  readonly errorField?: string;
  readonly shouldDoOrder?: boolean;
}

export interface ValidationSummary {
  errorMsg: string;
  errorField: string;
  hasError: boolean;
  /** The order may go out all the same. */
  shouldDoOrder: boolean;
}

/** The first error of a form, of those rules that the filter keeps. */
export function summarizeValidation(
  validators: readonly Validator[],
  { filter = () => true }: { filter?: (validator: Validator) => boolean } = {},
): ValidationSummary {
  const failed = validators.find((validator) => filter(validator) && (validator.isError ?? !validator.isValid));
  if (!failed) return { errorMsg: '', errorField: '', hasError: false, shouldDoOrder: true };
  const { errorMsg = '', errorField = '', shouldDoOrder = false } = failed;
  return {
    errorMsg: typeof errorMsg === 'function' ? errorMsg() : errorMsg,
    errorField,
    hasError: true,
    shouldDoOrder,
  };
}
