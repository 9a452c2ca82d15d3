// A sheet can be many megabytes: it is walked once from tag to tag, and no tree is built of it.

export interface XmlElement {
  attributes: ReadonlyMap<string, string>;
  /** As written, up to the first closing tag of the same name. */
  content: string;
  /** Where the whole element begins and ends in the text. */
  start: number;
  end: number;
}

const ENTITIES = new Map(Object.entries({ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }));
const TAG_NAME = /[\w:.-]*/y;
const ATTRIBUTE = /\s*([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/y;

export function decodeXmlText(text: string): string {
  return text.replace(
    /&(?:([a-z]+)|#([0-9]+)|#x([0-9a-fA-F]+));/g,
    (written, name?: string, decimal?: string, hex?: string) => {
      if (name) return ENTITIES.get(name) ?? written;
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
      return code <= 0x10ffff ? String.fromCodePoint(code) : written;
    },
  );
}

/** The elements of this name, with whatever prefix, in their order. */
export function* elements(xml: string, localName: string): Generator<XmlElement> {
  let start = xml.indexOf('<');
  while (start >= 0) {
    const name = matchAt(TAG_NAME, xml, start + 1)?.[0] ?? '';
    let at = start + 1 + name.length;
    if (name === localName || name.endsWith(`:${localName}`)) {
      const attributes = new Map<string, string>();
      for (let found = matchAt(ATTRIBUTE, xml, at); found; found = matchAt(ATTRIBUTE, xml, at)) {
        attributes.set(found[1]!, decodeXmlText(found[2] ?? found[3]!));
        at += found[0].length;
      }
      const opened = xml.indexOf('>', at) + 1;
      if (opened === 0) return;
      const closing = xml[opened - 2] === '/' ? opened : closingTag(xml, name, opened);
      if (closing < 0) return;
      at = xml[opened - 2] === '/' ? opened : xml.indexOf('>', closing) + 1;
      yield { attributes, content: xml.slice(opened, closing), start, end: at };
    }
    start = xml.indexOf('<', at);
  }
}

export function firstElement(xml: string, localName: string): XmlElement | undefined {
  return elements(xml, localName).next().value;
}

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

function closingTag(xml: string, name: string, from: number): number {
  const tag = `</${name}`;
  let at = xml.indexOf(tag, from);
  while (at >= 0 && !matchAt(/\s*>/y, xml, at + tag.length)) at = xml.indexOf(tag, at + 1);
  return at;
}
