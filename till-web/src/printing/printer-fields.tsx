/*
 * Provides the fields for a printer's address and paper width. They keep no state: the caller
 * holds the values and gets the changes. The port check and the port field share one range.
 */
import { translate } from '../language/translate.ts';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { isWithin, WholeNumberField } from '../ui/forms/whole-number-field.tsx';

/**
 * The TCP port numbers; 0 is reserved and 65535 is the highest that 16 bits can hold.
 */
const PORTS = { min: 1, max: 65_535 };

export function isPort(text: string): boolean {
  return isWithin(text, PORTS);
}

interface PrinterAddress {
  /**
   * Null stands for no address. A field with nothing but spaces is reported as null too, never as
   * an empty string.
   */
  host: string | null;
  /**
   * Text, so that an empty or half-typed port can be kept while typing; isPort tells whether it
   * can be used.
   */
  port: string;
}

/** Where a printer is found on the shop's network. */
export function PrinterAddressFields({
  printer,
  example,
  hint,
  onChange,
}: {
  printer: PrinterAddress;
  example: string;
  hint?: string | false;
  /**
   * Receives only the field that changed, so the caller has to merge it into the address it holds.
   */
  onChange: (changes: Partial<PrinterAddress>) => void;
}) {
  return (
    <div className="grid gap-4 sm:grid-cols-[minmax(0,1fr)_8rem]">
      <Field label={translate("Adresse IP de l'imprimante")} hint={hint}>
        <Input
          mono
          dir="ltr"
          autoComplete="off"
          spellCheck={false}
          placeholder={example}
          value={printer.host ?? ''}
          onChange={({ target }) => onChange({ host: target.value.trim() || null })}
        />
      </Field>
      <WholeNumberField
        label={translate('Port')}
        bounds={PORTS}
        value={printer.port}
        onChange={(port) => onChange({ port })}
      />
    </div>
  );
}

export function PaperWidthChoice({
  label = translate('Largeur du papier'),
  value,
  onChange,
}: {
  /** For screen readers, where several printers stand on one page. */
  label?: string;
  /**
   * Any width other than 80 is shown as 58, while a choice reports nothing but 80 or 58.
   */
  value: number;
  onChange: (width: 80 | 58) => void;
}) {
  return (
    <div>
      <p className="mb-1 font-semibold text-sm">{translate('Largeur du papier')}</p>
      <ChoiceButtons
        label={label}
        choices={[
          { value: '80', label: <bdi dir="ltr">80 mm</bdi> },
          { value: '58', label: <bdi dir="ltr">58 mm</bdi> },
        ]}
        value={value === 80 ? '80' : '58'}
        onChange={(width) => onChange(width === '80' ? 80 : 58)}
        className="max-w-80"
      />
    </div>
  );
}
