/*
 * Describes how classes and their members are shown as rows of a grid. Each factory takes the
 * callbacks of its page and returns a configuration whose dataForRow turns a raw row into cells,
 * some of them plain text and some drawn elements. Tips and the locked state of buttons are
 * explained in tooltips that open on a click.
 */
import { systemDict } from '@ob/renderer';
import { type GridColumn, type TradeRow, textOf } from '@ob/trade';
import { Button, classes, extendConfig, Icon, ToolTip } from '@ob/ui';
import type { ClassRow } from '../../common/risk-base-store';
import { type Choice, canChange, kindNameOf } from '../common/class-kinds';
import type { Member } from '../common/list-editors';
import './classes.css';

// The grids of classes and of what they are made of.

interface ClassActions {
  readonly orgs: readonly Choice[];
  edit(row: ClassRow): void;
  remove(row: ClassRow): void;
}

/**
 * Each title is the key under which dataForRow below returns the cell, so the two have to change
 * together.
 */
export const classColumns: readonly GridColumn[] = [
  { title: 'class_sno', label: '分类编号', dataType: 'number', width: 90 },
  { title: 'class_name', label: '分类名称', width: 320 },
  { title: 'class_type_name', label: '分类类型', width: 140 },
  { title: 'orgname', label: '所属机构', width: 200 },
  { title: 'operation', label: '操作', width: 120, sortable: false, isDrawn: true },
];

/** Of classes. */
export const classGrid = ({ orgs, edit, remove }: ClassActions) =>
  extendConfig({
    useRaw: false,
    dataForRow(raw) {
      // The callbacks get this raw row and not the drawn cells. An organisation that isn't among
      // orgs leaves its cell blank.
      const row = raw as ClassRow;
      return {
        class_sno: row.class_sno,
        class_name: row['tips'] ? <WithTips name={row.class_name} tips={textOf(row['tips'])} /> : row.class_name,
        class_type_name: kindNameOf(row),
        orgname: orgs.find(({ value }) => value && value === row.orgid)?.label ?? '',
        operation: <Operations isOwn={canChange(row)} edit={() => edit(row)} remove={() => remove(row)} />,
      };
    },
    cssClassForCell: () => 'text-left',
  })();

const WithTips = ({ name, tips }: { name: string; tips: string }) => (
  <>
    {name} <ClassTips tips={tips} />
  </>
);

/** What is to be known of a class, for who asks. */
export const ClassTips = ({ tips }: { tips: string }) => (
  <ToolTip title={tips} trigger="click">
    <button type="button" className="tm-icon-button class-tips" aria-label={tips}>
      <Icon name="info" size={14} />
    </button>
  </ToolTip>
);

const NO_RIGHT = '没有该证券分类操作权限';

/** What can't be changed says why when somebody tries. */
function Operations({ isOwn, edit, remove }: { isOwn: boolean; edit(): void; remove(): void }) {
  // Locked buttons still take clicks, because the click is what opens the tooltip with the reason.
  // The check of isOwn in each handler keeps that click from editing or deleting.
  const buttons = (
    <span className={classes('row-operations', !isOwn && 'locked')}>
      <Button kind="link" onClick={() => isOwn && edit()}>
        编辑
      </Button>
      <Button kind="link" className="danger" onClick={() => isOwn && remove()}>
        删除
      </Button>
    </span>
  );
  return isOwn ? (
    buttons
  ) : (
    <ToolTip title={NO_RIGHT} trigger="click">
      {buttons}
    </ToolTip>
  );
}

/**
 * A market that the dictionary can't name is shown by its code.
 */
export const marketName = (market: string): string => systemDict.nameOf('markets', market) || market;

/** Of members. */
export const memberGrid = (remove: (member: Member) => void) =>
  extendConfig({
    useRaw: false,
    dataForRow(raw) {
      // Serves securities and companies alike: companies have an empty market, and one without a
      // known name shows '-'.
      const member = raw as TradeRow & Member;
      return {
        ...{ code: member.code, name: member.name || '-', marketname: marketName(member.market) },
        operation: (
          <Button kind="link" className="danger" onClick={() => remove(member)}>
            删除
          </Button>
        ),
      };
    },
    cssClassForCell: () => 'text-left',
  })();
