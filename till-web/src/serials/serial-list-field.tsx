import type { SerialKind } from '../api/records/catalogue.ts';
import {
  checkSerialList,
  type SerialListCheck,
  serialProblemText,
  splitSerialList,
} from '../basket/serials.ts';
import { translate } from '../language/translate.ts';
import { Field, TextArea } from '../ui/forms/fields.tsx';

export const SAMPLE_IMEI = '490154203237518';

/** The typed numbers as the engine keeps them. An IMEI with a wrong check digit passes: the engine decides on it. */
export function parseSerialEntry(text: string, kind: SerialKind): { serials: string[] } | { error: string } {
  const check = checkSerialList(splitSerialList(text), kind);
  const error = faultOf(check, kind);
  return error === undefined ? { serials: check.serials } : { error };
}

function faultOf({ bad, duplicate }: SerialListCheck, kind: SerialKind): string | undefined {
  if (bad) return `${bad.raw} — ${serialProblemText(bad.reason, kind)}`;
  return duplicate === null ? undefined : translate('{serial} est saisi deux fois.', { serial: duplicate });
}

/** One number a line, as a scanner writes them, checked while they come. */
export function SerialListField({
  kind,
  value,
  onChange,
  expected,
  beginsAnew = false,
  label = kind === 'imei' ? translate('IMEI (un par ligne)') : translate('Numéros de série (un par ligne)'),
}: {
  kind: SerialKind;
  value: string;
  onChange: (text: string) => void;
  /** How many there should be. */
  expected?: number | undefined;
  /** The first scan takes the place of what the field begins with; a touch keeps it, to be edited. */
  beginsAnew?: boolean;
  label?: string;
}) {
  const pieces = splitSerialList(value);
  const check = checkSerialList(pieces, kind);
  const fault = faultOf(check, kind);
  const doubtful = fault === undefined && check.unchecked.length > 0;
  return (
    <Field
      label={label}
      error={fault}
      hint={fault === undefined && hintOf(check, pieces.length, expected)}
      className="col-span-full"
    >
      <TextArea
        ref={beginsAnew ? selectAll : undefined}
        dir="ltr"
        rows={4}
        spellCheck={false}
        autoCapitalize="characters"
        placeholder={kind === 'imei' ? SAMPLE_IMEI : 'SN-000123'}
        className={`numeric ${doubtful ? 'border-warn! bg-warn-wash!' : ''}`}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
    </Field>
  );
}

function selectAll(field: HTMLTextAreaElement | null): void {
  field?.focus();
  field?.select();
}

function hintOf({ unchecked }: SerialListCheck, n: number, expected: number | undefined): string {
  if (unchecked.length > 0) {
    return translate(
      'Le dernier chiffre ne correspond pas : {list}. Vérifiez la saisie ; un IMEI authentique pourra être accepté avec un motif.',
      { list: unchecked.join(', ') },
    );
  }
  return expected === undefined
    ? translate('{n} numéro(s)', { n })
    : translate('{n} numéro(s) sur {expected}', { n, expected });
}
