import { IconLock, IconLockOpen } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Badge } from '../ui/notices.tsx';
import type { CardActions } from '../ui/sending/use-card-actions.ts';
import type { PairedDevice } from './pairing.ts';

export function DeviceList({ label, children }: { label: string; children: ReactNode }) {
  return (
    <ul aria-label={label} className="divide-y divide-line rounded-key border border-line empty:hidden">
      {children}
    </ul>
  );
}

/** A screen, tablet or till of the shop's network: its name, how it stands, and what can be done about it. */
export function DeviceRow({
  name,
  sub,
  marks,
  children,
}: {
  name: ReactNode;
  sub?: string;
  marks: ReactNode;
  children?: ReactNode;
}) {
  return (
    <li className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 p-3">
      <div className="min-w-0">
        <bdi className="wrap-anywhere font-semibold">{name}</bdi>
        {sub && <p className="text-ink-soft text-sm">{sub}</p>}
        <div className="mt-1 flex flex-wrap items-center gap-2 text-ink-soft text-sm *:whitespace-normal!">
          {marks}
        </div>
      </div>
      {children && <div className="flex gap-2">{children}</div>}
    </li>
  );
}

/** While a device waits, the number to compare with its own; from then on, whether others can read along. */
export function TrustMark({ device: { status, verifyNumber, secure } }: { device: PairedDevice }) {
  if (status === 'pending') {
    return (
      verifyNumber !== null && (
        <strong className="text-base text-ink">
          {translate('Numéro de vérification : {n}', { n: verifyNumber })}
        </strong>
      )
    );
  }
  const Icon = secure ? IconLock : IconLockOpen;
  return (
    <Badge tone={secure ? 'ok' : 'warn'}>
      <Icon aria-hidden size={14} />
      {translate(secure ? 'Chiffré' : 'Non chiffré')}
    </Badge>
  );
}

/** The two answers to a device that has typed its code. */
export function AdmissionButtons({
  device: { screenId },
  api,
  actions,
  confirmed,
  refused,
}: {
  device: PairedDevice;
  api: Record<'confirm' | 'refuse', (screenId: string) => Promise<unknown>>;
  actions: CardActions;
  /** The words of the toasts. */
  confirmed?: string;
  refused?: string;
}) {
  return (
    <>
      <Button
        variant="primary"
        {...actions.button(`confirm ${screenId}`, () => api.confirm(screenId), confirmed)}
      >
        {translate('Confirmer')}
      </Button>
      <Button variant="danger" {...actions.button(`refuse ${screenId}`, () => api.refuse(screenId), refused)}>
        {translate('Refuser')}
      </Button>
    </>
  );
}
