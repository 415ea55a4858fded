import { classes } from '@ob/ui';
import type { Fact } from '../common/fact';
import './facts.css';

/** What is known of one thing, line by line. */
export const Facts = ({ title, facts, className }: { title: string; facts: readonly Fact[]; className?: string }) => (
  <section className={classes('admin-facts', className)} aria-label={title}>
    <h3>{title}</h3>
    <dl>
      {facts.map(({ label, value, field = label }) => (
        <div key={field}>
          <dt>{label}</dt>
          <dd title={value}>{value || '-'}</dd>
        </div>
      ))}
    </dl>
  </section>
);
