/*
 * Lists serial numbers as small bordered chips and marks those that the caller's check picks out.
 */
import { translate } from '../language/translate.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

export function SerialChips({
  label,
  serials,
  isUnverified,
}: {
  label: string;
  /**
   * Each number serves as the React key of its chip, so it should appear once in the list.
   */
  serials: readonly string[];
  isUnverified?: (serial: string) => boolean;
}) {
  return (
    <ul aria-label={label} className="flex flex-wrap gap-1.5">
      {serials.map((serial) => {
        // Without a check this is undefined, and the chip is drawn unmarked.
        const marked = isUnverified?.(serial);
        return (
          <li
            key={serial}
            className={`wrap-anywhere rounded-key border px-2 py-1 text-sm ${marked ? 'border-warn' : 'border-line'}`}
          >
            <LeftToRight>{serial}</LeftToRight>
            {marked && <span className="ms-2 text-warn text-xs">{translate('IMEI non vérifié')}</span>}
          </li>
        );
      })}
    </ul>
  );
}
