import { useEffect, useId, useState } from 'react';
import type { Product } from '../api/records/catalogue.ts';

/** The product's drawer holds several forms, each with a button of its own. */
export interface EditorParts {
  /** How to save each part that holds typing which is not saved. */
  unsaved: Map<string, () => void>;
  /** Takes how a change that the till has confirmed alters the product as it is listed. */
  onStored: (update: (listed: Product) => Product) => void;
  onSaved: () => void;
  onClose: () => void;
}

/**
 * Makes a form one of those parts. Its `saved` closes the drawer, unless that would throw another part's typing away:
 * then it gives what saves the others.
 */
export function useEditorPart<Values>(
  { unsaved, onSaved, onClose }: EditorParts,
  values: Values,
  save: () => void = () => {},
): { stored: Values; saved: () => readonly (() => void)[] } {
  const id = useId();
  const [stored, setStored] = useState(values);
  const differs = JSON.stringify(values) !== JSON.stringify(stored);
  useEffect(() => {
    if (differs) unsaved.set(id, save);
    return () => void unsaved.delete(id);
  }, [unsaved, id, differs, save]);

  return {
    stored,
    saved() {
      setStored(values);
      onSaved();
      const others = [...unsaved].filter(([part]) => part !== id).map(([, saveOther]) => saveOther);
      if (others.length === 0) onClose();
      return others;
    },
  };
}
