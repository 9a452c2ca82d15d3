import { createElement, Fragment, type ReactNode } from 'react';
import { KeyCap } from '../ui/key-cap.tsx';
import { type HelpBlock, type InlinePiece, parseHelpMarkup, renderInlineMarkup } from './help-markup.ts';

export function HelpBody({ body }: { body: string }) {
  return <div className="space-y-3 leading-relaxed">{inOrder(parseHelpMarkup(body).map(drawBlock))}</div>;
}

/** One line with its bold words, keys and links. */
export function HelpLine({ text }: { text: string }) {
  return inOrder(renderInlineMarkup(text).map(drawPiece));
}

/** The parts of a text never change places, so they need no keys. */
function inOrder(nodes: ReactNode[]): ReactNode {
  return createElement(Fragment, null, ...nodes);
}

function drawBlock(block: HelpBlock): ReactNode {
  switch (block.kind) {
    case 'h':
      return (
        <h2 className="pt-4 font-bold text-lg first:pt-0">
          <HelpLine text={block.text} />
        </h2>
      );
    case 'p':
      return drawParagraph(block.text);
    case 'ul':
      return <ul className="list-disc space-y-1.5 ps-6">{inOrder(block.items.map(drawItem))}</ul>;
    case 'ol':
      return <ol className="list-decimal space-y-1.5 ps-6">{inOrder(block.items.map(drawItem))}</ol>;
  }
}

function drawItem(text: string): ReactNode {
  return <li className="marker:font-semibold marker:text-ink-soft">{drawParagraph(text)}</li>;
}

function drawParagraph(text: string): ReactNode {
  return (
    <p>
      <HelpLine text={text} />
    </p>
  );
}

function drawPiece(piece: InlinePiece): ReactNode {
  switch (piece.kind) {
    case 'text':
      return keepSignsWithWords(piece.text);
    case 'strong':
      return <strong className="font-bold">{inOrder(piece.pieces.map(drawPiece))}</strong>;
    case 'key':
      return <KeyCap>{piece.text}</KeyCap>;
    case 'link':
      return (
        <a href={piece.target} className="font-semibold text-brand-deep underline underline-offset-2">
          {piece.text}
        </a>
      );
  }
}

/**
 * Texts are written with plain blanks. On the screen no line may begin with "»" or ":", and "1 000" must hold
 * together: in Arabic its two halves would change places.
 */
export function keepSignsWithWords(text: string): string {
  return text.replace(/(?<=«) | (?=[»:;?!%])|(?<=\d) (?=\d{3}(?!\d))/g, '\u00a0');
}
