import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';

/** A button in the header with the panel that it opens below. Escape or a press anywhere else closes the panel. */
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

  const onPress = useEffectEvent((event: PointerEvent) => {
    if (!place.current?.contains(event.target as Node)) onClose();
  });
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    place.current?.querySelector('button')?.focus();
    onClose();
  });

  useEffect(() => {
    if (!open) return;
    document.addEventListener('pointerdown', onPress);
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('pointerdown', onPress);
      document.removeEventListener('keydown', onKeyDown);
    };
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
