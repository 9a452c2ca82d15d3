import { type ReactNode, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useDialog } from '../../ui/dialogs/dialog-stack.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from './screen-button.tsx';

interface LayerProps {
  label: string;
  onClose?: () => void;
  children: ReactNode;
}

/** A few large things in the middle of the screen. */
export function ScreenDialog({ children, ...layer }: LayerProps) {
  return (
    <Layer {...layer} place="grid place-items-center p-4">
      <div className="flex w-full max-w-xl flex-col gap-5 rounded-panel bg-night-raised p-8 text-center shadow-dialog">
        {children}
      </div>
    </Layer>
  );
}

export function ScreenDrawer({ label, onClose, children }: Required<LayerProps>) {
  return (
    <Layer label={label} onClose={onClose} place="flex justify-end">
      <div className="flex w-full max-w-xl flex-col bg-night-raised shadow-dialog">
        <div className="flex items-center justify-between gap-4 p-4">
          <h2 className="font-bold text-2xl">{label}</h2>
          <ScreenButton onClick={onClose}>{kdsTranslate('Fermer')}</ScreenButton>
        </div>
        <div className="min-h-0 grow overflow-y-auto overscroll-contain px-4 pb-24">{children}</div>
      </div>
    </Layer>
  );
}

function Layer({ label, onClose, place, children }: LayerProps & { place: string }) {
  const layer = useRef<HTMLDivElement>(null);
  useDialog(layer, onClose);
  return createPortal(
    <div
      ref={layer}
      role="dialog"
      aria-modal="true"
      aria-label={label}
      tabIndex={-1}
      className={`fixed inset-0 z-40 bg-night/80 ${place}`}
    >
      {children}
    </div>,
    document.body,
  );
}
