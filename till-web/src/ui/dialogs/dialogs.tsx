import { IconX } from '@tabler/icons-react';
import { type CSSProperties, type ReactNode, type RefObject, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';
import { useMeasured } from '../use-measured.ts';
import { useDialog } from './dialog-stack.ts';
import { hasUnsavedAnswers, noteAnswer } from './unsaved-answers.ts';

export interface DialogProps {
  title: ReactNode;
  /** Stays in sight below the title while the rest scrolls. */
  sub?: ReactNode;
  /** Left out while the dialog must stay open: no close button, no Escape. */
  onClose?: (() => void) | undefined;
  /** The widest it gets, in pixels. */
  width?: number;
  /** Names the dialog for the café screens. */
  cafe?: string;
  /** The actions, always in sight. One that sends the form above needs `type="submit"` and the form's id. */
  footer?: ReactNode;
  children: ReactNode;
}

/**
 * A centred dialog. With a `height` in pixels it keeps that height, or the screen's if that is less: nothing moves
 * under the finger when the content changes.
 */
export function Modal({ width = 440, height, ...dialog }: DialogProps & { height?: number }) {
  return (
    <DialogLayer
      {...dialog}
      place="z-50 grid place-items-center p-4"
      shape="max-h-[calc(100dvh-2rem)] overflow-hidden rounded-panel"
      size={{ maxWidth: width, height }}
    />
  );
}

/** A dialog over the full height at the end of the line: right in French, left in Arabic. */
export function Drawer({ width = 440, ...dialog }: DialogProps) {
  return <DialogLayer {...dialog} place="z-40 flex justify-end" shape="h-full" size={{ maxWidth: width }} />;
}

function DialogLayer({
  title,
  sub,
  onClose,
  cafe,
  footer,
  children,
  place,
  shape,
  size,
}: Omit<DialogProps, 'width'> & { place: string; shape: string; size: CSSProperties }) {
  const titleId = useId();
  const layer = useRef<HTMLDivElement>(null);
  useDialog(layer, onClose);
  const backdrop = useBackdrop(layer, onClose);
  const body = useRef<HTMLDivElement>(null);
  const scrolls = useMeasured(body, isTooHigh);
  return createPortal(
    <div
      ref={layer}
      role="dialog"
      aria-modal="true"
      aria-labelledby={titleId}
      tabIndex={-1}
      data-cafe={cafe}
      className={`fixed inset-0 bg-night/60 ${place}`}
      // A dialog may be opened from inside a form: its own form must not send that one too.
      onSubmit={(event) => event.stopPropagation()}
      {...backdrop}
    >
      <div className={`flex w-full flex-col bg-paper shadow-dialog ${shape}`} style={size}>
        <DialogHeader titleId={titleId} title={title} sub={sub} onClose={onClose} />
        <div
          ref={body}
          data-modal-body
          // What scrolls takes the focus, or the arrow keys could not move it.
          tabIndex={scrolls ? 0 : undefined}
          className="relative min-h-0 grow overflow-y-auto overscroll-contain px-5 pt-1 pb-5 -outline-offset-3"
        >
          {children}
        </div>
        {footer && (
          // On a telephone the buttons share the width between them.
          <div className="flex shrink-0 flex-wrap justify-end gap-2 border-line border-t bg-paper-dim px-5 py-3 empty:hidden max-sm:*:grow">
            {footer}
          </div>
        )}
      </div>
    </div>,
    document.body,
  );
}

const isTooHigh = (body: HTMLElement) => body.scrollHeight > body.clientHeight;

/**
 * Closes on a touch that begins and ends beside the panel, not on a text selection dragged out of it. A stray touch
 * must not throw away what somebody has filled in: then only the buttons and Escape close.
 */
function useBackdrop(layer: RefObject<HTMLElement | null>, onClose: (() => void) | undefined) {
  const pressed = useRef(false);
  return {
    onInput: noteAnswer,
    onPointerDown: (event: { target: EventTarget }) => {
      pressed.current = event.target === layer.current;
    },
    onClick: (event: { type: string; target: EventTarget }) => {
      noteAnswer(event);
      if (pressed.current && event.target === layer.current && !hasUnsavedAnswers(layer.current)) onClose?.();
    },
  };
}

function DialogHeader({
  titleId,
  title,
  sub,
  onClose,
}: {
  titleId: string;
  title: ReactNode;
  sub?: ReactNode;
  onClose: (() => void) | undefined;
}) {
  return (
    <div className="shrink-0 py-2 ps-5 pe-2">
      <div className="flex min-h-11 items-start justify-between gap-3">
        <h2 id={titleId} className="min-w-0 break-words py-2 font-bold text-xl">
          {title}
        </h2>
        {onClose && (
          <Button
            variant="ghost"
            size="touch"
            className="px-0"
            aria-label={translate('Fermer')}
            onClick={onClose}
          >
            <IconX aria-hidden size={22} />
          </Button>
        )}
      </div>
      {sub && <div className="-mt-1.5 pe-3 pb-1 text-ink-soft text-sm">{sub}</div>}
    </div>
  );
}
