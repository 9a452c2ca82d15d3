import type { ReactNode } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';
import { Alert } from '../notices.tsx';
import { useSubmit } from '../sending/use-submit.ts';
import { Modal } from './dialogs.tsx';

/** Asks before something that cannot be taken back, does it once, and closes. A refusal keeps it open, and is shown. */
export function ConfirmDialog({
  title,
  action,
  danger = false,
  success,
  onConfirm,
  onClose,
  children,
}: {
  title: ReactNode;
  /** The words of the button: what will happen, not "yes". */
  action: string;
  danger?: boolean;
  /** The words of the toast afterwards. */
  success?: string;
  onConfirm: () => unknown;
  onClose: () => void;
  children: ReactNode;
}) {
  const { busy, refusal, submit } = useSubmit(async () => onConfirm(), {
    onDone: onClose,
    success: () => success,
  });
  return (
    <Modal
      title={title}
      onClose={busy ? undefined : onClose}
      footer={
        <>
          <Button size="touch" variant="ghost" disabled={busy} onClick={onClose}>
            {translate('Annuler')}
          </Button>
          <Button size="touch" variant={danger ? 'danger' : 'primary'} loading={busy} onClick={submit}>
            {action}
          </Button>
        </>
      }
    >
      {children}
      {refusal && <Alert className="mt-3">{refusal}</Alert>}
    </Modal>
  );
}
