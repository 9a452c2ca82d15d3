/*
 * Draws the search field with its key hint, the caller's tools and a help link. The text belongs
 * to the parent: typing goes out through onText and comes back as text, while Enter is reported
 * separately through onEnter.
 */
import type { ReactNode, RefObject } from 'react';
import { translate } from '../../language/translate.ts';
import { SearchField } from '../../ui/forms/search-field.tsx';
import { HelpLink } from '../../ui/headers.tsx';
import { KeyHint } from '../../ui/key-cap.tsx';
import { searchedText } from '../../ui/taps-and-scans/scanner.ts';

/** Where articles are searched by name, and where a scanner writes. */
export function SearchBar({
  field,
  text,
  onText,
  onEnter,
  tools,
}: {
  field: RefObject<HTMLInputElement | null>;
  text: string;
  onText: (text: string) => void;
  /**
   * Gets the text read at the key press, which may be ahead of the text prop.
   */
  onEnter: (typed: string) => void;
  tools: ReactNode;
}) {
  return (
    <div className="flex shrink-0 items-center gap-1 px-3 pt-3 pb-1.5">
      <div className="relative min-w-0 grow">
        <SearchField
          ref={field}
          aria-label={translate('Rechercher un produit')}
          placeholder={translate('Rechercher un produit, scanner un code-barres…')}
          className="[&_input]:h-12 [&_input]:text-ellipsis md:pointer-fine:[&_input:placeholder-shown]:pe-14"
          value={text}
          onChange={onText}
          onKeyDown={(event) => {
            // An Enter that confirms a word in an input method belongs to that composition and
            // must not start a lookup.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
            // Keeps the browser from acting on Enter too, such as submitting a surrounding form.
            event.preventDefault();
            // A scanner is faster than drawing: the field itself has the whole code.
            onEnter(searchedText(event.nativeEvent, event.currentTarget.value));
          }}
        />
        {text === '' && (
          <span className="pointer-events-none absolute inset-y-0 end-3 flex items-center text-ink-soft">
            <KeyHint>F2</KeyHint>
          </span>
        )}
      </div>
      {tools}
      <HelpLink topic="vendre" large />
    </div>
  );
}
