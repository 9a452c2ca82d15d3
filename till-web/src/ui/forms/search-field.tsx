import { IconSearch } from '@tabler/icons-react';
import { searchedText } from '../taps-and-scans/scanner.ts';
import { Input, type InputProps } from './fields.tsx';

/** Filters what stands below it. Its words are read by screen readers as given in `aria-label`. */
export function SearchField({
  onChange,
  onKeyDown,
  className = '',
  ...native
}: Omit<InputProps, 'type' | 'onChange'> & { value: string; onChange: (text: string) => void }) {
  return (
    <div className={`relative min-w-0 ${className}`}>
      <IconSearch
        aria-hidden
        size={18}
        className="pointer-events-none absolute inset-y-0 start-3 my-auto text-ink-soft"
      />
      <Input
        type="search"
        enterKeyHint="search"
        autoComplete="off"
        spellCheck={false}
        // Latin words keep their order in Arabic, and the icon its place.
        className="w-full ps-9 pe-3 [unicode-bidi:plaintext]"
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={(event) => {
          // A scanned code takes the place of the one before it.
          if (event.key === 'Enter') onChange(searchedText(event.nativeEvent, event.currentTarget.value));
          onKeyDown?.(event);
        }}
        {...native}
      />
    </div>
  );
}
