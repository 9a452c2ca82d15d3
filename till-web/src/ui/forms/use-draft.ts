import { useState } from 'react';

type TextName<Values> = { [Name in keyof Values]: string extends Values[Name] ? Name : never }[keyof Values];

/** What is typed into a form. */
export interface Draft<Values> {
  values: Values;
  change: (changes: Partial<Values>) => void;
  /** Ties an `Input`, `Select` or `TextArea` to one of the texts: `<Input {...draft.text('name')} />`. */
  text: (name: TextName<Values>) => {
    value: string;
    onChange: (event: { target: { value: string } }) => void;
  };
  /** Ties a control that hands over the text itself, such as an `AmountField` or a `DateField`. */
  typed: (name: TextName<Values>) => { value: string; onChange: (text: string) => void };
}

export function useDraft<Values extends object>(initial: Values | (() => Values)): Draft<Values> {
  const [values, setValues] = useState(initial);
  const change = (changes: object) => setValues((shown) => ({ ...shown, ...changes }));
  return {
    values,
    change,
    text: (name) => ({
      value: String(values[name]),
      onChange: ({ target }) => change({ [name]: target.value }),
    }),
    typed: (name) => ({ value: String(values[name]), onChange: (text) => change({ [name]: text }) }),
  };
}
