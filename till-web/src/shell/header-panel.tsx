import { type ReactNode, useEffect, useRef } from 'react';

/** A button in the header with the panel that it opens below. A press anywhere else closes the panel. */
export function HeaderPanel({
  trigger,
  open,
  onClose,
  children,
}: {
  trigger: ReactNode;
  open: boolean;
  onClose: () => void;
  children: ReactNode;
}) {
  const place = useRef<HTMLDivElement>(null);
  const latestClose = useRef(onClose);
  useEffect(() => {
    latestClose.current = onClose;
  });

  useEffect(() => {
    if (!open) return;
    function onPress(event: PointerEvent): void {
      if (!place.current?.contains(event.target as Node)) latestClose.current();
    }
    document.addEventListener('pointerdown', onPress);
    return () => document.removeEventListener('pointerdown', onPress);
  }, [open]);

  return (
    <div ref={place} className="shrink-0">
      {trigger}
      {open && (
        <div className="absolute end-3 top-full mt-1 max-h-[calc(100dvh-4.5rem)] w-90 max-w-[calc(100vw-1.5rem)] overflow-y-auto rounded-panel border border-line bg-paper p-4 shadow-dialog">
          {children}
        </div>
      )}
    </div>
  );
}
