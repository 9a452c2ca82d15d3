import { isCovers } from '@kavru/domain/cafe/table-service';
import { IconBackspace } from '@tabler/icons-react';
import { useState } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';

/** Asks how many guests sit down. */
export function CoversDialog({
  label,
  optional,
  onConfirm,
  onClose,
}: {
  label: string;
  optional: boolean;
  onConfirm: (covers: number | null) => void;
  onClose: () => void;
}) {
  /** 0 while nothing is typed. */
  const [covers, setCovers] = useState(0);
  const digitKey = (digit: number) => (
    <Button
      key={digit}
      size="key"
      onClick={() => setCovers((typed) => (isCovers(typed * 10 + digit) ? typed * 10 + digit : typed))}
    >
      {digit}
    </Button>
  );
  return (
    <Modal
      title={translate('Ouvrir la table {label}', { label })}
      width={360}
      onClose={onClose}
      footer={
        <Button
          variant="primary"
          size="xl"
          className="w-full"
          disabled={!covers && !optional}
          onClick={() => onConfirm(covers || null)}
        >
          {!covers && optional ? translate('Sans couverts') : translate('Ouvrir la table')}
        </Button>
      }
    >
      <output className="mb-3 block text-center text-ink-soft">
        <span className="numeric font-bold text-amount text-ink">{covers || '—'}</span>{' '}
        {translate('couverts')}
      </output>
      <fieldset dir="ltr" aria-label={translate('Pavé numérique')} className="grid grid-cols-3 gap-2">
        {[1, 2, 3, 4, 5, 6, 7, 8, 9].map(digitKey)}
        <Button size="key" aria-label={translate('Tout effacer')} onClick={() => setCovers(0)}>
          C
        </Button>
        {digitKey(0)}
        <Button
          size="key"
          aria-label={translate('Effacer un chiffre')}
          onClick={() => setCovers((typed) => Math.floor(typed / 10))}
        >
          <IconBackspace aria-hidden size={28} />
        </Button>
      </fieldset>
    </Modal>
  );
}
