/** So many letters fit one line of the narrowest tile. */
const LINE_LETTERS = 14;

/**
 * A name parted before its last words. Those tell like articles apart ("… bidon 2L", "… bidon 5L"), so what does not
 * fit is cut from the middle.
 */
export function partName(name: string, endLetters: number): [beginning: string, end: string] {
  const blank = name.indexOf(' ', name.length - endLetters - 1);
  const at = blank === -1 ? name.lastIndexOf(' ') : blank;
  return at === -1 ? [name, ''] : [name.slice(0, at), name.slice(at + 1)];
}

/** Always the same height, whatever the name: three lines, or two below a photo. */
export function TileName({ name, pictured }: { name: string; pictured: boolean }) {
  const isLong = name.length > (pictured ? 1.25 : 1.75) * LINE_LETTERS;
  const [beginning, end] = isLong ? partName(name, LINE_LETTERS) : [name, ''];
  return (
    <span
      dir="auto"
      className={`w-full overflow-hidden break-words font-semibold text-sm ${pictured ? 'h-[2lh]' : 'h-[3lh]'}`}
    >
      {end === '' ? (
        name
      ) : (
        <>
          <span className={pictured ? 'line-clamp-1' : 'line-clamp-2'}>{beginning}</span>{' '}
          <span className="block truncate">{end}</span>
        </>
      )}
    </span>
  );
}

export function NameOnOneLine({ name }: { name: string }) {
  const [beginning, end] = partName(name, LINE_LETTERS / 2);
  return (
    <span dir="auto" className="flex gap-x-1">
      <span className="truncate">{beginning}</span>{' '}
      {end !== '' && <span className="max-w-24 shrink-0 truncate">{end}</span>}
    </span>
  );
}
