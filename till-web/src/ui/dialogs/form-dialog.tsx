import { type KeyboardEvent, type ReactNode, useId } from 'react';
import type { ButtonVariant } from '../buttons/button.tsx';
import { FormFooter } from '../forms/form-footer.tsx';
import type { SubmitState } from '../sending/use-submit.ts';
import { Drawer, Modal } from './dialogs.tsx';

export interface FormDialogProps extends Pick<SubmitState, 'busy' | 'refusal' | 'submit'> {
  title: ReactNode;
  sub?: ReactNode;
  width?: number;
  /** For a centred form whose fields come and go: it keeps this height, so that nothing moves. */
  height?: number;
  /** At the side, over the full height. */
  drawer?: boolean;
  /** The words of the button that sends it. */
  action?: string;
  cancel?: string;
  variant?: ButtonVariant;
  ready?: boolean;
  /** For a form that is filled with goods in hand: the Enter that ends a scan must not send it. */
  buttonOnly?: boolean;
  onClose: () => void;
  children: ReactNode;
}

/** A dialog that is one form. What `useSubmit` gives can be handed on as it is. */
export function FormDialog(props: FormDialogProps) {
  const { title, sub, width, action, cancel, variant, ready = true, busy, refusal, onClose } = props;
  const form = useId();
  const Frame = props.drawer ? Drawer : Modal;
  return (
    <Frame
      {...{ title, sub, width }}
      height={props.height}
      onClose={busy ? undefined : onClose}
      footer={<FormFooter {...{ form, action, cancel, variant, ready, busy, refusal }} onCancel={onClose} />}
    >
      <form
        id={form}
        noValidate
        className="grid grid-cols-1 gap-4"
        onKeyDown={props.buttonOnly ? ignoreEnter : undefined}
        onSubmit={(event) => {
          event.preventDefault();
          if (ready) props.submit(event);
        }}
      >
        {props.children}
      </form>
    </Frame>
  );
}

function ignoreEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault();
}
