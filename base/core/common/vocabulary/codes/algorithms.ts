/*
 * Names the algorithms that can be ordered, sorts them into groups, and names the states of what
 * was ordered. QXAlgoType is the root: the groups are lists of its codes, and one algorithm may
 * stand in several of them. A new algorithm joins no group by itself, so each list that should
 * hold it has to be extended by hand. Instructions, their algorithms and strategy instances each
 * have a status table of their own, with overlapping digits. One props table turns algorithm
 * states into a caption and a colour.
 */
import { byCode } from '../by-code';
import { list } from './list';

// Algorithmic instructions and strategies.

export const QXAlgoType = {
  XT_VWAP: '1001',
  XT_TWAP: '1002',
  JN_VWAP: '2001',
  JN_TWAP: '2002',
  JN_POV: '2003',
  JN_IS: '2004',
  JN_SNIPER: '2005',
  JN_DMA: '2006',
  KF_VWAP: '3001',
  KF_TWAP: '3002',
  FT_VWAP: '4001',
  FT_VWAP_PLUS: '4003',
  HX_VWAP: '5001',
  HX_TWAP: '5002',
  QX_VWAP: '8001',
  QX_TWAP: '8002',
  QX_TWAP_DIY: '8011',
  QX_TWAP_OPT: '8012',
  QX_OPEN: '8013',
  QX_TWAP_PLUS: '8014',
  QX_POV_DIY: '8015',
  HX_T0: '15001',
  KF_T0_PLUS: '13002',
  HX_STABLE_T0: '15002',
  QXT0_AOA: '18001',
} as const;

/**
 * The KF group leaves out KF_T0_PLUS, which is found in T0STRATEGYAlgoTypeList instead.
 */
export const KFQXAlgoTypeList = list(QXAlgoType.KF_VWAP, QXAlgoType.KF_TWAP);
export const XTQXAlgoTypeList = list(QXAlgoType.XT_VWAP, QXAlgoType.XT_TWAP);
export const FTQXAlgoTypeList = list(QXAlgoType.FT_VWAP, QXAlgoType.FT_VWAP_PLUS);
export const HXQXAlgoTypeList = list(QXAlgoType.HX_VWAP, QXAlgoType.HX_TWAP);

/**
 * The widest JN group: the two narrower JN lists below, of three and of two algorithms, are
 * subsets of it.
 */
export const JNQXAlgoTypeList = list(
  QXAlgoType.JN_POV,
  QXAlgoType.JN_IS,
  QXAlgoType.JN_SNIPER,
  QXAlgoType.JN_DMA,
  QXAlgoType.JN_VWAP,
  QXAlgoType.JN_TWAP,
);

/**
 * Holds the plain pair 8001 and 8002; variants such as QX_TWAP_DIY, 8011, do not count as members.
 */
export const QXVTAlgoTypeList = list(QXAlgoType.QX_VWAP, QXAlgoType.QX_TWAP);
export const QX_DIY_POV_AlgoTypeList = list(QXAlgoType.QX_POV_DIY);
export const JNSUPPORTFILEQXAlgoTypeList = list(QXAlgoType.JN_POV, QXAlgoType.JN_TWAP, QXAlgoType.JN_VWAP);
export const JNSPECIALRATEAlgoTypeList = list(QXAlgoType.JN_TWAP, QXAlgoType.JN_VWAP);
export const T0STRATEGYAlgoTypeList = list(
  QXAlgoType.HX_T0,
  QXAlgoType.KF_T0_PLUS,
  QXAlgoType.HX_STABLE_T0,
  QXAlgoType.QXT0_AOA,
);
/**
 * A subset of T0STRATEGYAlgoTypeList, so a code found here also passes a test for that wider list.
 */
export const HX_T0_STRATEGYAlgoTypeList = list(QXAlgoType.HX_T0, QXAlgoType.HX_STABLE_T0);

/**
 * Membership is by single algorithm, not by family: QX_TWAP is in, while QX_TWAP_PLUS is not.
 */
export const SupportEditAlgoIdList = list(
  QXAlgoType.XT_VWAP,
  QXAlgoType.XT_TWAP,
  QXAlgoType.JN_TWAP,
  QXAlgoType.JN_VWAP,
  QXAlgoType.JN_POV,
  QXAlgoType.JN_IS,
  QXAlgoType.JN_SNIPER,
  QXAlgoType.JN_DMA,
  QXAlgoType.QX_VWAP,
  QXAlgoType.QX_TWAP,
  QXAlgoType.QX_POV_DIY,
);

/**
 * Case matters: "c" is overdue and "C" is stoping. The codes are not all one character, as
 * mixinfinally is "9999".
 */
export const instr_QXAlgo_status_enum = {
  executing: '0',
  partdeal: '1',
  deal: '2',
  hadUndo: '4',
  hadreplace: '5',
  waitUndo: '6',
  refuse: '8',
  hadstop: '9',
  overdue: 'c',
  starting: 'A',
  startfail: 'B',
  stoping: 'C',
  stopfail: 'D',
  sending: 'E',
  sendfail: 'F',
  undosending: 'G',
  undosendfail: 'H',
  noapprove: 'I',
  operfail: 'J',
  replacefail: 'K',
  suspendfail: 'L',
  restartfail: 'M',
  mixinfinally: '9999',
} as const;

/**
 * Codes without an entry, such as "E" for sending or "L" for suspendfail, give undefined, so a
 * caller needs a fallback before it reads text or color.
 */
export const instr_QXAlgo_status_props = byCode({
  0: { text: '算法执行中', color: 'yellow1' },
  1: { text: '算法部分成交', color: 'yellow1' },
  2: { text: '算法已完成', color: 'green' },
  4: { text: '算法已撤销', color: 'green' },
  5: { text: '算法已修改', color: 'yellow1' },
  6: { text: '算法待撤销', color: 'yellow1' },
  8: { text: '算法被拒绝', color: 'red' },
  9: { text: '算法已暂停', color: 'yellow1' },
  c: { text: '算法已过期', color: 'gray' },
  A: { text: '算法启动中', color: 'yellow1' },
  B: { text: '算法启动失败', color: 'red' },
  C: { text: '算法停止中', color: 'yellow1' },
  D: { text: '算法停止失败', color: 'red' },
  I: { text: '算法待审批', color: 'yellow1' },
  J: { text: '算法操作失败', color: 'red' },
  K: { text: '算法改单失败', color: 'red' },
  9999: { text: '算法已终结', color: 'green' },
});

/** Statuses of an instruction on its way, or that failed. */
export const ingroeAlogStatus = list('A', 'B', 'C', 'D', 'E', 'F', 'G', 'H', 'I', 'J', 'K');

/**
 * Unrelated to the digits of instr_QXAlgo_status_enum: "2" is executing here and deal there.
 */
export const instr_algo_status = { notExec: '1', executing: '2', stop: '3', end: '4' } as const;
export const instr_algo_status_color = byCode({ 1: 'gray', 2: 'green', 3: 'white', 4: 'red' });

export enum AlgoOperateType {
  stop = 1,
  restart = 2,
  modify = 3,
}

export enum AlgoActionType {
  one = 1,
  twoSend = 2,
  twoConfirm = 3,
}

/**
 * Modify is "1" here but 3 in AlgoOperateType, so the two cannot stand in for each other.
 */
export const AlgoOperateRefuseType = { modify: '1' } as const;

export const strategyInstanceManageType = { pause: '3', rec: '4', stop: '5', del: '6' } as const;
/**
 * States, not requests: pausing is asked for with "3" from strategyInstanceManageType, and the
 * paused state is "2", while "3" as a state means stop.
 */
export const strategyInstanceStatus = { running: '1', pause: '2', stop: '3', del: '4', abort: '5', fail: '6' } as const;
