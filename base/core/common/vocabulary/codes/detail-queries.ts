/** Which trades a question for the details of any day is about. Shares have functions of their own, the rest shares three. */
export const DetailQueryType = {
  ...{ stock: 1, block: 2, fixedIncome: 3, repurchase: 4, declaration: 5, quoteRepo: 6, fund: 7, futures: 8 },
  ...{ option: 9, bankTransfer: 10 },
} as const;
export type DetailQueryType = (typeof DetailQueryType)[keyof typeof DetailQueryType];

/** What is told of them, as `instrtype`. */
export const DetailRecordType = { instr: '1', order: '2', match: '3' } as const;
export type DetailRecord = keyof typeof DetailRecordType;
