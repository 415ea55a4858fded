/*
 * Opens a modal with one titled block per section and a label and value for each fact. Callers
 * prepare all values as text; nothing is formatted or left out here, so a section without facts
 * still shows its title.
 */
import { Popup } from '@ob/ui';
import './facts-popup.css';

export interface FactSection {
  /**
   * Also the React key, so titles must differ within one popup.
   */
  readonly title: string;
  /**
   * Labels are keys too and must differ within their section.
   */
  readonly facts: readonly (readonly [label: string, value: string])[];
}

/** All that is known of one row, three facts to a line. */
export function showFacts(title: string, sections: readonly FactSection[]): void {
  Popup.show({
    ...{ title, modal: true, style: { width: 860 }, buttons: ['确定'] },
    content: (
      <div className="query-facts">
        {sections.map((section) => (
          <section key={section.title} aria-label={section.title}>
            <h3>{section.title}</h3>
            <dl>
              {section.facts.map(([label, value]) => (
                <div key={label}>
                  <dt>{label}</dt>
                  <dd>{value}</dd>
                </div>
              ))}
            </dl>
          </section>
        ))}
      </div>
    ),
    onBtnClick: () => true,
  });
}
