import { useRef, useState } from 'react';
import { useApiData } from '../../../api/api-data.ts';
import { tillApi } from '../../../api/calls/till-api.ts';
import type { Product, SerialKind } from '../../../api/records/catalogue.ts';
import { normalizeSerialInput, serialProblemText, serialWord } from '../../../basket/serials.ts';
import { localizedName, translate } from '../../../language/translate.ts';
import { Button } from '../../../ui/buttons/button.tsx';
import { Modal } from '../../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../../ui/forms/action-form.tsx';
import { Field, Input } from '../../../ui/forms/fields.tsx';
import { SubsectionTitle } from '../../../ui/headers.tsx';
import { useSubmit } from '../../../ui/sending/use-submit.ts';
import { searchedText } from '../../../ui/taps-and-scans/scanner.ts';
import { LeftToRight } from '../../../ui/values/left-to-right.tsx';

/** More units are found by scanning or typing, not by reading a list. */
const MOST_OFFERED = 60;

/** Asks which unit of an article with serial numbers is sold. The engine confirms it before the ticket has it. */
export function SerialPickerDialog({
  product,
  taken,
  onClose,
  onPick,
}: {
  product: Product;
  /** The units that are on the ticket already. */
  taken: ReadonlySet<string>;
  onClose: () => void;
  onPick: (serial: string) => void;
}) {
  const kind = product.serialTracking ?? 'serial';
  const [typed, setTyped] = useState('');
  const asked = useRef('');
  const { busy, refusal, refuse, submit } = useSubmit(() => check(asked.current));
  const valid = normalizeSerialInput(typed, kind).ok;

  async function check(text: string): Promise<boolean> {
    const input = normalizeSerialInput(text, kind, true);
    if (!input.ok) return refused(serialProblemText(input.reason, kind));
    if (taken.has(input.serial)) return refused(translate('Ce numéro est déjà sur le ticket.'));
    const verdict = await tillApi.checkSerial(product.productId, input.serial);
    if (verdict.ok) {
      onPick(verdict.serial);
      return true;
    }
    if (verdict.reason === 'not_in_stock') return refused(notInStockText());
    return refused(serialProblemText(input.unchecked ? 'checksum' : 'chars', kind));
  }

  function refused(text: string): false {
    refuse(text);
    return false;
  }

  function ask(serial: string): void {
    asked.current = serial;
    submit();
  }

  return (
    <Modal title={`${serialWord(kind)} — ${localizedName(product)}`} onClose={onClose} width={480}>
      <ActionForm
        action={translate('Ajouter au ticket')}
        ready={typed.trim() !== ''}
        busy={busy}
        refusal={refusal}
        submit={() => ask(typed)}
      >
        <Field
          label={
            kind === 'imei'
              ? translate("IMEI de l'appareil vendu")
              : translate("Numéro de série de l'article vendu")
          }
          hint={typingHint(typed, kind)}
        >
          <Input
            mono
            data-takes-scan
            autoFocus
            dir="ltr"
            autoComplete="off"
            autoCapitalize="characters"
            spellCheck={false}
            inputMode={kind === 'imei' ? 'numeric' : 'text'}
            className={`h-14 text-xl ${valid ? 'border-ok!' : ''}`}
            value={typed}
            onChange={(event) => {
              setTyped(event.target.value);
              refuse(null);
            }}
            onKeyDown={(event) => {
              if (event.key !== 'Enter') return;
              // The box has the article's code beside the number: whoever scanned that one first scans again.
              const scanned = searchedText(event.nativeEvent, typed);
              if (scanned === typed) return;
              event.preventDefault();
              setTyped(scanned);
              ask(scanned);
            }}
          />
        </Field>
      </ActionForm>
      <UnitsInStock productId={product.productId} taken={taken} busy={busy} onPick={ask} />
    </Modal>
  );
}

function notInStockText(): string {
  return translate(
    "Ce numéro n'est pas en stock sur cette caisse (déjà vendu, transféré ou jamais reçu ici). Reçu sur une autre caisse du magasin ? Transférez-le vers cette caisse.",
  );
}

function typingHint(typed: string, kind: SerialKind): string {
  if (kind !== 'imei') return translate("Scannez l'étiquette ou tapez le numéro.");
  const input = normalizeSerialInput(typed, kind);
  if (!input.ok && input.reason === 'checksum') return translate('Le dernier chiffre ne correspond pas.');
  return translate('{n}/15 chiffres', { n: typed.replace(/[^0-9]/g, '').length });
}

/** The units to choose from. A list that cannot be loaded is only missing: typing still works. */
function UnitsInStock({
  productId,
  taken,
  busy,
  onPick,
}: {
  productId: string;
  taken: ReadonlySet<string>;
  busy: boolean;
  onPick: (serial: string) => void;
}) {
  const { data, loading } = useApiData(() => tillApi.productSerials(productId), [productId]);
  if (loading || !data) return null;
  if (data.serials.length === 0) {
    return (
      <p className="mt-4 text-ink-soft text-sm">
        {translate(
          'Aucun numéro en stock pour ce produit : recevez-le avec ses numéros, ou comptez le stock existant (Stock › « Compter les numéros »).',
        )}
      </p>
    );
  }
  const offered = data.serials.filter((unit) => !taken.has(unit.serial));
  return (
    <section className="mt-5">
      <SubsectionTitle>{translate('En stock ici ({n})', { n: offered.length })}</SubsectionTitle>
      <ul className="grid max-h-60 gap-2 overflow-y-auto overscroll-contain sm:grid-cols-2">
        {offered.slice(0, MOST_OFFERED).map((unit) => (
          <li key={unit.serial}>
            <Button
              size="touch"
              className="h-auto min-h-11 w-full flex-col gap-0 py-1.5"
              disabled={busy}
              onClick={() => onPick(unit.serial)}
            >
              <LeftToRight>{unit.serial}</LeftToRight>
              {unit.imeiUnverified && (
                <span className="font-normal text-warn text-xs">{translate('IMEI non vérifié')}</span>
              )}
            </Button>
          </li>
        ))}
      </ul>
    </section>
  );
}
