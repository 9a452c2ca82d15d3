import { IconCashRegister } from '@tabler/icons-react';
import { translate } from '../../language/translate.ts';
import { OpeningFloatForm } from '../../shifts/opening-float-form.tsx';

/** Stands in place of the ticket until somebody counted the drawer and opened the till. */
export function OpenShiftForm({ onOpened }: { onOpened: () => Promise<void> }) {
  return (
    <OpeningFloatForm onOpened={onOpened} className="min-h-0 grow overflow-y-auto px-5 py-6">
      <div>
        <IconCashRegister aria-hidden size={36} stroke={1.5} className="mb-3 text-ink-soft" />
        <h3 className="font-bold text-xl">{translate('La caisse est fermée')}</h3>
        <p className="mt-1 text-ink-soft">
          {translate(
            'Comptez le fond de caisse dans le tiroir, puis ouvrez la caisse pour commencer à vendre.',
          )}
        </p>
      </div>
    </OpeningFloatForm>
  );
}
