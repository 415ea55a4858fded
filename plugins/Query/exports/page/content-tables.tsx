/*
 * Draws the exportable lists as checkboxes, in sections by menu and rows by group, where a tick on
 * a menu's caption covers all that stand below it. Nothing is remembered here: what is ticked is
 * read from the store's selectedMenu, and a change goes back through updateSelectedMenu, which
 * redraws the component.
 */
import { Checkbox } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ExportContent, ExportQueryStore } from '../common/export-run';

/** What can be exported, by menus and the groups below them. */
export const ExportContentTables = observer(function ExportContentTables(props: {
  store: ExportQueryStore;
  contents: readonly ExportContent[];
}) {
  const { store, contents } = props;
  const chosen = new Set(store.selectedMenu.map(({ kid }) => kid));
  const choose = (some: readonly ExportContent[], isOn: boolean) => {
    const kids = new Set(some.map(({ kid }) => kid));
    // Filtering contents rather than adding to the selection keeps the screen's order, whatever
    // the order of the clicks. Lists outside some stay as they were.
    store.updateSelectedMenu(contents.filter(({ kid }) => (kids.has(kid) ? isOn : chosen.has(kid))));
  };
  const choice = (caption: string, some: readonly ExportContent[]) => {
    // Two of three chosen make the box indeterminate, three of three checked. The groups are never
    // empty, so zero of zero can't count as checked.
    const count = some.filter(({ kid }) => chosen.has(kid)).length;
    return (
      <Checkbox
        checked={count === some.length}
        indeterminate={count > 0 && count < some.length}
        disabled={store.isFetchingData}
        onChange={(isOn) => choose(some, isOn)}
      >
        {caption}
      </Checkbox>
    );
  };
  return (
    <div className="contents">
      {groupsOf(contents, ({ menuText }) => menuText).map(([menu, ofMenu]) => (
        <section key={menu} aria-label={menu}>
          <h4>{choice(menu, ofMenu)}</h4>
          {groupsOf(ofMenu, ({ groupText }) => groupText).map(([group, ofGroup]) => (
            <div key={group}>
              <span>{group}</span>
              <span>
                {ofGroup.map((content) => (
                  <span key={content.kid}>{choice(content.text, [content])}</span>
                ))}
              </span>
            </div>
          ))}
        </section>
      ))}
    </div>
  );
});

/**
 * A Map keeps the order in which names first came, and equal names meet in one group even when
 * others stand between them.
 */
function groupsOf(contents: readonly ExportContent[], nameOf: (content: ExportContent) => string) {
  const groups = new Map<string, ExportContent[]>();
  for (const content of contents) groups.set(nameOf(content), [...(groups.get(nameOf(content)) ?? []), content]);
  return [...groups];
}
