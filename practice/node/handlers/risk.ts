/*
 * Answers questions about risk rules and classes of securities, applies changes to them, and finds
 * the names of companies. RISKINFO_QUERY chooses the subject by busi_type; answerForClasses or
 * answerForRules then chooses the work by action_type. Queries return first, and changes are read
 * into typed values before firm.exchange.risk gets them. There, a non-empty text coming back is a
 * refusal, and saving gives the number of what was saved. Each change that succeeds replies
 * through changed, which also lets the administrators know.
 */
import { isRecord, numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { riskAction, riskBusiness, riskQuestion } from '../../../base/risk/common/risk-request';
import { letterOf, readRiskRule } from '../../../base/risk/common/rule';
import { type CombList, combLists } from '../../../base/risk/common/stock-class';
import { rowsToObjects } from '../../../base/schema/common/convert';
import type { WantedClass } from '../../common/risk/classes';
import { factorTables } from '../../common/risk/factors';
import type { Officer } from '../../common/risk/rules';
import { projectIds } from '../../common/seed-projects';
import { type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// Risk rules and classes of securities: everybody may read them, the officers of an organisation change its own.

const whole = (value: unknown): number => numberOf(value) || 0;

/**
 * Gathers what the rules need to judge the user by: his organisation, the products of his own
 * projects and the users of his organisation. The Sets merge a product that several of his
 * projects share, and a missing isAdmin becomes false.
 */
function officerOf({ user }: Session, { projects, staff }: Firm): Officer {
  const own = new Set(projectIds(user.projects));
  const funds = projects.filter(({ projectid }) => own.has(projectid)).map(({ fundid }) => fundid);
  const users = staff.users.filter(({ orgid }) => orgid === user.orgid).map(({ uid }) => uid);
  return { orgid: user.orgid, isAdmin: user.isAdmin === true, funds: new Set(funds), users: new Set(users) };
}

/** What was changed has an answer, and everybody who works with it hears of it. */
function changed(firm: Firm, busitype: number, row: TradeRow = {}): Reply {
  // The notice isn't sent here but in the callback handed back with the reply, so whoever runs
  // that callback decides the moment. Refusals don't come this way and so tell nobody.
  const notice = { module: 'risk', busitype: String(busitype) };
  return { sets: [[row]], afterwards: () => firm.pushes.tellAdmins('manager.info.notice', notice) };
}

export const riskHandlers: Handlers = {
  [PB_LBM.RISKINFO_QUERY]({ params, session }, firm): Reply {
    const busiType = whole(params['busi_type']);
    // Classes branch off before the officer is worked out, since answerForClasses takes the user's
    // rights from the session itself.
    if (busiType === riskBusiness.classes) return answerForClasses(params, session, firm);
    const officer = officerOf(session, firm);
    return busiType === riskBusiness.rules ? answerForRules(params, officer, firm) : refuse(-1, '业务类型有误');
  },

  /** Companies by the numbers under which they are registered. Unknown ones have no row. */
  [PB_LBM.QRY_REGISTER_COMPANY]({ params }, { exchange }): Reply {
    if (textOf(params['querytype']) !== '2') return refuse(-1, 'querytype应为2');
    const numbers = rowsToObjects(params['registerpack']).map(({ registernumber }) => textOf(registernumber));
    if (!numbers.length || numbers.length > MOST_COMPANIES) return refuse(-1, `每次查询1到${MOST_COMPANIES}个信用代码`);
    // A number without a name is dropped, so the answer can be shorter than the question and has
    // to be matched by registernumber, not by place.
    const rows = numbers.flatMap((registernumber) => {
      const comp_name = exchange.risk.issuers.nameOf(registernumber);
      return comp_name ? [{ registernumber, comp_name }] : [];
    });
    return { sets: [rows] };
  },
};

/**
 * Can stand below riskHandlers because it is read only while a handler runs, after the whole
 * module has loaded.
 */
const MOST_COMPANIES = 100;

function answerForClasses(params: TradeRow, { user }: Session, firm: Firm): Reply {
  // These go along with every call that finds, removes or saves a class, and so mark whose classes
  // the user works with.
  const orgids = firm.staff.organisationsOf(user).map(({ orgid }) => orgid);
  const { classes, rules } = firm.exchange.risk;
  const action = whole(params['action_type']);
  if (action === riskAction.Query) {
    const asked = isRecord(params['risk_stkctrlclass_qry']) ? params['risk_stkctrlclass_qry'] : {};
    const known = classes.of(...orgids);
    if (whole(asked['query_type']) === 1) {
      // The search covers only the classes known to the user's organisations, so a class of
      // another one gets the same answer as a deleted one.
      const one = known.find(({ class_sno }) => class_sno === whole(asked['class_sno']));
      return one ? { sets: [classes.membersOf(one)] } : refuse(-1, '证券分类不存在，可能已被删除');
    }
    // A class_type of 0 or none asks for all types. Any other is turned into its letter, the form
    // that the classes are compared in.
    const type = whole(asked['class_type']) ? letterOf(asked['class_type']) : '';
    return { sets: [known.filter(({ class_type }) => !type || class_type === type).map((one) => classes.rowOf(one))] };
  }
  // Queries have returned by now, so this asks for an administrator only where something changes.
  if (!user.isAdmin) return refuse(-1, '没有证券分类操作权限');
  const update = params['risk_stkctrlclass_upd'];
  if (!isRecord(update)) return refuse(-1, 'risk_stkctrlclass_upd不能为空');
  if (action === riskAction.Delete) {
    const class_sno = whole(update['class_sno']);
    // This user is the rule that uses the class and hides the session's user within the block. It
    // is looked for before removing, or a rule could be left with a class that is gone.
    const user = rules.userOf(class_sno);
    if (user) return refuse(-1, `风控${user.risk_id}“${user.risk_info.summary}”使用该分类，不能删除`);
    const unfit = classes.remove(class_sno, ...orgids);
    return unfit ? refuse(-1, unfit) : changed(firm, riskBusiness.classes);
  }
  const wanted = readClass(update);
  // The class_sno decides which action fits: with 0 it must be Add, with any other number Update.
  // An action that is neither ends here too.
  if (action !== (wanted.class_sno ? riskAction.Update : riskAction.Add)) return refuse(-1, `操作类型有误：${action}`);
  const saved = classes.save(wanted, ...orgids);
  if (typeof saved === 'string') return refuse(-1, saved);
  return changed(firm, riskBusiness.classes, { class_sno: saved });
}

function readClass(update: TradeRow): WantedClass {
  // A part that isn't a record is read as an empty one, so a request may leave out the parts that
  // its class doesn't need.
  const composed = isRecord(update['risk_compose_classify']) ? update['risk_compose_classify'] : {};
  const issuers = isRecord(update['risk_issuer_classify']) ? update['risk_issuer_classify'] : {};
  const numbers = issuers['registernumber_list'];
  // Each name in combLists gets an entry whether or not the request mentions it; the cast to a
  // full Record below relies on that.
  const lists = Object.keys(combLists).map((name) => [
    name,
    recordsIn(composed[name]).map((one) => whole(one['class_sno'])),
  ]);
  return {
    ...{ class_sno: whole(update['class_sno']), class_type: letterOf(update['class_type']) },
    ...{ orgid: textOf(update['orgid']), class_name: textOf(update['class_name']) },
    securities: recordsIn(update['risk_custom_classify_list']).map(({ market, stkcode }) => ({
      ...{ market: letterOf(market), stkcode: textOf(stkcode) },
    })),
    issuers: Array.isArray(numbers) ? numbers.map(textOf) : [],
    comb_mode: letterOf(composed['comb_mode']),
    lists: Object.fromEntries(lists) as Record<CombList, number[]>,
  };
}

function answerForRules(params: TradeRow, officer: Officer, firm: Firm): Reply {
  const { rules } = firm.exchange.risk;
  const action = whole(params['action_type']);
  if (action === riskAction.Query) {
    const asked = isRecord(params['risk_info_qry']) ? params['risk_info_qry'] : {};
    const risk_id = whole(asked['risk_id']);
    const question = whole(asked['query_type']);
    // This question and the next take no account of the officer, so the answer doesn't depend on
    // who asks.
    if (question === riskQuestion.factors) return { sets: factorTables() };
    if (question === riskQuestion.related) return { sets: [rules.relatedPairs()] };
    // A risk_id of 0 keeps all rows that the officer gets.
    const rows = rules.rows(officer).filter((row) => !risk_id || row['risk_id'] === risk_id);
    if (question === riskQuestion.list) return { sets: [rows] };
    if (question !== riskQuestion.detail) return refuse(-1, `查询类型有误：${question}`);
    // The rule is fetched only when one of the officer's rows is left, so a rule outside of them
    // is answered as if it didn't exist.
    return rows.length === 1 ? { sets: [[rules.get(risk_id)!]] } : refuse(-1, `风控${risk_id}不存在，可能已被删除`);
  }
  if (action === riskAction.UpdateRiskEnableStatus) {
    const wanted = recordsIn(params['risk_statusmodify_list']).map(
      ({ risk_id, status }) => [whole(risk_id), letterOf(status)] as const,
    );
    if (!wanted.length) return refuse(-1, 'risk_statusmodify_list不能为空');
    // In the Map a risk_id that comes twice keeps its last status, so each rule is switched once.
    return done(firm, rules.switch(new Map(wanted), officer));
  }
  if (action === riskAction.SetRelatedRisks) {
    // Unlike the list of statuses, an empty list isn't refused here and goes to relate as it is.
    const pairs = recordsIn(params['risk_relation_list']).map(({ risk_id_1, risk_id_2 }) => ({
      ...{ risk_id_1: whole(risk_id_1), risk_id_2: whole(risk_id_2) },
    }));
    return done(firm, rules.relate(pairs, officer));
  }
  const update = params['risk_info_upd'];
  if (!isRecord(update)) return refuse(-1, 'risk_info_upd不能为空');
  const rule = readRiskRule(update);
  // Deleting needs the risk_id alone, but the request has to bring it within risk_info_upd like
  // the other changes.
  if (action === riskAction.Delete) return done(firm, rules.remove(rule.risk_id, officer));
  // As with classes, the number decides: a rule with a risk_id can only be updated, one without
  // can only be added.
  if (action !== (rule.risk_id ? riskAction.Update : riskAction.Add)) return refuse(-1, `操作类型有误：${action}`);
  const saved = rules.save(rule, officer);
  return typeof saved === 'string' ? refuse(-1, saved) : changed(firm, riskBusiness.rules, { risk_id: saved });
}

/**
 * For changes that give back nothing but a text, where an empty one means success. Saving doesn't
 * use it, as its reply must carry the risk_id.
 */
const done = (firm: Firm, unfit: string): Reply => (unfit ? refuse(-1, unfit) : changed(firm, riskBusiness.rules));
