export type HelpBlock =
  { kind: 'h'; text: string } | { kind: 'p'; text: string } | { kind: 'ul' | 'ol'; items: string[] };

export type InlinePiece =
  | { kind: 'text' | 'key'; text: string }
  | { kind: 'strong'; pieces: InlinePiece[] }
  | { kind: 'link'; text: string; target: string };

const LIST_ITEM = /^(?:(- )|\d+\. )/;
/** Bold, key name, link: where two could begin, the earlier one in this row is meant. */
const INLINE = /\*\*(.+?)\*\*|`([^`]+)`|\[([^\]]+)\]\(([^)\s]+)\)/g;

/** Each line is a heading, a list item or a paragraph. Empty lines separate nothing. */
export function parseHelpMarkup(body: string): HelpBlock[] {
  const blocks: HelpBlock[] = [];
  for (const written of body.split('\n')) {
    const line = written.trim();
    const mark = LIST_ITEM.exec(line);
    if (line.startsWith('## ')) {
      blocks.push({ kind: 'h', text: line.slice(3) });
    } else if (mark) {
      const kind = mark[1] ? 'ul' : 'ol';
      const item = line.slice(mark[0].length);
      const last = blocks.at(-1);
      if (last?.kind === kind) last.items.push(item);
      else blocks.push({ kind, items: [item] });
    } else if (line !== '') {
      blocks.push({ kind: 'p', text: line });
    }
  }
  return blocks;
}

/** The pieces of one line. A mark that opens nothing stays as it is written. */
export function renderInlineMarkup(line: string): InlinePiece[] {
  const pieces: InlinePiece[] = [];
  let done = 0;
  for (const match of line.matchAll(INLINE)) {
    if (match.index > done) pieces.push({ kind: 'text', text: line.slice(done, match.index) });
    pieces.push(pieceOf(match));
    done = match.index + match[0].length;
  }
  if (done < line.length) pieces.push({ kind: 'text', text: line.slice(done) });
  return pieces;
}

function pieceOf([, bold, key, text = '', target = '']: RegExpMatchArray): InlinePiece {
  if (bold !== undefined) return { kind: 'strong', pieces: renderInlineMarkup(bold) };
  if (key !== undefined) return { kind: 'key', text: key };
  // The help never leads out of the till.
  return target.startsWith('#/') ? { kind: 'link', text, target } : { kind: 'text', text };
}

/** What a reader sees of a body, for the search. */
export function plainHelpText(body: string): string {
  return body
    .replace(/\[([^\]]+)\]\([^)]+\)/g, '$1')
    .replace(/\*\*|`/g, '')
    .replace(/^(?:## |- |\d+\. )/gm, '');
}
