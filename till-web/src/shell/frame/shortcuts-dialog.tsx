import { useEffect, useState } from 'react';
import { onAnnounced } from '../../base/window-events.ts';
import { isDialogOpen } from '../../ui/dialogs/dialog-stack.ts';
import { lazyPart } from '../../ui/lazy-page.tsx';

const ShortcutsList = lazyPart(async () => (await import('./shortcuts-list.tsx')).ShortcutsList);

const TYPED_INTO = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

/** The help about keys: opens itself at "?" or when any part of the till asks for it. */
export function ShortcutsDialog() {
  const [open, setOpen] = useState(false);

  useEffect(() => {
    function onKeyDown(event: KeyboardEvent): void {
      if (event.key !== '?' || isDialogOpen() || document.activeElement?.matches(TYPED_INTO)) return;
      event.preventDefault();
      setOpen(true);
    }
    window.addEventListener('keydown', onKeyDown);
    const stopListening = onAnnounced('kavru:shortcuts', () => setOpen(true));
    return () => {
      window.removeEventListener('keydown', onKeyDown);
      stopListening();
    };
  }, []);

  return open ? <ShortcutsList onClose={() => setOpen(false)} /> : null;
}
