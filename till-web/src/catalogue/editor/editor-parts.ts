import { useEffect, useId, useState } from 'react';
import type { Product } from '../../api/records/catalogue.ts';

/** The product's drawer holds several forms, each with a button of its own. */
export interface EditorParts {
  /** The parts that hold typing which is not saved. */
  unsaved: Set<string>;
  /** Takes how a change that the till has confirmed alters the product as it is listed. */
  onStored: (update: (listed: Product) => Product) => void;
  onSaved: () => void;
  onClose: () => void;
}

/** Makes a form one of those parts. Its `saved` closes the drawer, unless that would throw another part's typing away. */
export function useEditorPart<Values>(
  { unsaved, onSaved, onClose }: EditorParts,
  values: Values,
): { stored: Values; saved: () => void } {
  const id = useId();
  const [stored, setStored] = useState(values);
  const differs = JSON.stringify(values) !== JSON.stringify(stored);
  useEffect(() => {
    if (differs) unsaved.add(id);
    return () => void unsaved.delete(id);
  }, [unsaved, id, differs]);

  return {
    stored,
    saved() {
      setStored(values);
      onSaved();
      if ([...unsaved].every((part) => part === id)) onClose();
    },
  };
}
