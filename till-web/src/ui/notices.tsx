import { IconAlertTriangle, IconCircleCheck, IconInfoCircle, IconLoader2 } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { translate } from '../language/translate.ts';

export type Tone = 'neutral' | 'brand' | 'ok' | 'bad' | 'warn';

const TONES: Record<Tone, string> = {
  neutral: 'bg-counter text-ink',
  brand: 'bg-brand-wash text-brand-deep',
  ok: 'bg-ok-wash text-ok',
  bad: 'bg-bad-wash text-bad',
  warn: 'bg-warn-wash text-warn',
};

export function Badge({
  tone = 'neutral',
  dot = false,
  className = '',
  children,
}: {
  tone?: Tone;
  dot?: boolean;
  className?: string;
  children: ReactNode;
}) {
  return (
    <span
      className={`inline-flex items-center gap-1.5 whitespace-nowrap rounded-full px-2.5 py-0.5 font-semibold text-xs ${TONES[tone]} ${className}`}
    >
      {dot && <span aria-hidden className="size-2 shrink-0 rounded-full bg-current" />}
      {children}
    </span>
  );
}

export function OnOffBadge({
  on,
  children = translate(on ? 'Activé' : 'Désactivé'),
}: {
  on: boolean;
  children?: string;
}) {
  return (
    <Badge tone={on ? 'ok' : 'neutral'} dot={on}>
      {children}
    </Badge>
  );
}

/** Whether what a row of a list names is in use. */
export function ActiveBadge({ active }: { active: boolean }) {
  return <OnOffBadge on={active}>{translate(active ? 'Actif' : 'Inactif')}</OnOffBadge>;
}

const ALERT_ICONS: Record<Tone, typeof IconInfoCircle> = {
  neutral: IconInfoCircle,
  brand: IconInfoCircle,
  ok: IconCircleCheck,
  bad: IconAlertTriangle,
  warn: IconAlertTriangle,
};

/** A refusal is announced at once, everything else when the reader pauses. */
export function Alert({
  tone = 'bad',
  action,
  className = '',
  children,
}: {
  tone?: Tone;
  /** A button that helps, at the end of the words. */
  action?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  const Icon = ALERT_ICONS[tone];
  return (
    <div
      role={tone === 'bad' ? 'alert' : 'status'}
      className={`flex ${action ? 'items-center' : 'items-start'} gap-2.5 rounded-key border-current border-s-4 px-3 py-2.5 [:where(&)]:text-sm ${TONES[tone]} ${className}`}
    >
      <Icon aria-hidden size={20} className="shrink-0" />
      <div className="min-w-0 grow break-words">{children}</div>
      {action}
    </div>
  );
}

export function Loading({ label = translate('Chargement…') }: { label?: string }) {
  return (
    <div role="status" className="flex items-center justify-center gap-2.5 px-4 py-10 text-ink-soft">
      <IconLoader2 aria-hidden size={20} className="animate-spin" />
      {label}
    </div>
  );
}

/** With an icon it stands for a whole page. Without, it is one section of several and leaves the room to the others. */
export function EmptyState({
  icon,
  title,
  sub,
  action,
}: {
  icon?: ReactNode;
  title: ReactNode;
  sub?: ReactNode;
  action?: ReactNode;
}) {
  return (
    <div className={`flex flex-col items-center px-4 text-center ${icon ? 'py-10' : 'py-6 text-sm'}`}>
      {icon && (
        <div
          aria-hidden
          className="mb-3 flex size-14 items-center justify-center rounded-panel bg-counter text-ink-soft"
        >
          {icon}
        </div>
      )}
      <p className={`text-balance font-semibold ${icon ? 'text-lg' : 'text-base'}`}>{title}</p>
      {sub && <p className="mt-1 max-w-prose text-ink-soft">{sub}</p>}
      {action && <div className="mt-4">{action}</div>}
    </div>
  );
}
