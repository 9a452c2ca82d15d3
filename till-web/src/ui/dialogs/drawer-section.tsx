import type { ReactNode } from 'react';
import { Button } from '../buttons/button.tsx';
import { CardRefusal } from '../forms/setting-card.tsx';
import type { SubmitState } from '../sending/use-submit.ts';

const SECTION = 'grid min-w-0 grid-cols-1 content-start gap-3 border-line border-t pt-4';

interface SectionProps {
  title: string;
  sub?: string;
  /** Beside the title, such as a link to the help. */
  aside?: ReactNode;
  children?: ReactNode;
}

function Heading({ title, sub, aside }: Omit<SectionProps, 'children'>) {
  return (
    <div>
      <div className="flex items-center justify-between gap-3">
        <h3 className="font-bold">{title}</h3>
        {aside}
      </div>
      {sub && <p className="text-ink-soft text-sm">{sub}</p>}
    </div>
  );
}

/** One subject of a long drawer, below a line. */
export function DrawerSection({ children, ...heading }: SectionProps) {
  return (
    <section aria-label={heading.title} className={SECTION}>
      <Heading {...heading} />
      {children}
    </section>
  );
}

/** A section that is saved by a button of its own. */
export function SectionForm({
  action,
  form,
  children,
  ...heading
}: SectionProps & { action: string; form: SubmitState }) {
  return (
    <form noValidate aria-label={heading.title} className={SECTION} onSubmit={form.submit}>
      <Heading {...heading} />
      {children}
      {form.refusal && <CardRefusal>{form.refusal}</CardRefusal>}
      <Button type="submit" variant="primary" size="touch" className="sm:w-fit" loading={form.busy}>
        {action}
      </Button>
    </form>
  );
}
