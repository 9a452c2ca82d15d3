import { IconAlertTriangle } from '@tabler/icons-react';
import {
  type AriaAttributes,
  type ComponentProps,
  createContext,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
} from 'react';

/** What a field says about the control inside it. */
const FieldContext = createContext<{ hintId?: string | undefined; errorId?: string | undefined }>({});

/** A control with its label, and below it the error and the hint that screen readers announce with the control. */
export function Field({
  label,
  hint,
  error,
  className = '',
  children,
}: {
  label: ReactNode;
  hint?: ReactNode;
  /** What is wrong with the value. Marks the control as invalid. */
  error?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  const id = useId();
  const hintId = hint || hint === 0 ? `${id}hint` : undefined;
  const errorId = error ? `${id}error` : undefined;
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the control comes as content.
    <label className={`block min-w-0 ${className}`}>
      <span className="mb-1 block font-semibold text-sm">{label}</span>
      <FieldContext value={{ hintId, errorId }}>{children}</FieldContext>
      {errorId && <FieldError id={errorId}>{error}</FieldError>}
      {hintId && (
        <span id={hintId} className="mt-1 block text-ink-soft text-xs">
          {hint}
        </span>
      )}
    </label>
  );
}

/** For a control that stands in no `Field`: it names the `id` in its `aria-describedby`. */
export function FieldError({ id, children }: { id: string; children: ReactNode }) {
  return (
    <span id={id} role="alert" className="mt-1 flex items-start gap-1 font-semibold text-bad text-xs">
      <IconAlertTriangle aria-hidden size={16} className="h-lh shrink-0" />
      <span className="min-w-0 break-words">{children}</span>
    </span>
  );
}

/** What the control says of itself, joined with what its field says. */
function useFieldState(own: AriaAttributes): AriaAttributes {
  const { hintId, errorId } = useContext(FieldContext);
  return {
    'aria-describedby': [own['aria-describedby'], errorId, hintId].filter(Boolean).join(' ') || undefined,
    'aria-invalid': errorId ? true : own['aria-invalid'],
  };
}

/** The fields of a form: side by side where their place is wide enough, be it a page or a drawer. */
export function FormGrid({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    <div className={`@container ${className}`}>
      {/* A field takes the whole line with `col-span-full`. */}
      <div className="grid @sm:grid-cols-2 grid-cols-1 items-start gap-4">{children}</div>
    </div>
  );
}

/** Width, height, padding and size of type give way to what a screen asks for in `className`. */
const CONTROL =
  '[:where(&)]:w-full [:where(&)]:text-base rounded-key border border-line-strong bg-paper text-ink aria-invalid:border-bad aria-invalid:bg-bad-wash disabled:border-line disabled:bg-paper-dim disabled:text-ink-soft';
const LINE = '[:where(&)]:h-9 [:where(&)]:px-3 pointer-coarse:min-h-11';

export interface InputProps extends ComponentProps<'input'> {
  /** Digits of one width, for amounts and codes. */
  mono?: boolean;
}

export function Input({ mono = false, className = '', ...native }: InputProps) {
  return (
    <input
      className={`min-w-0 ${CONTROL} ${LINE} ${mono ? 'numeric' : ''} ${className}`}
      {...native}
      {...useFieldState(native)}
    />
  );
}

/**
 * A value that has no option shows as an empty choice. The browser would show the first option instead, and
 * choosing that one would then change nothing.
 */
export function Select({ className = '', ref, value, ...native }: ComponentProps<'select'>) {
  const own = useRef<HTMLSelectElement | null>(null);
  useLayoutEffect(() => {
    const select = own.current;
    if (select && value !== undefined && !select.multiple && select.value !== String(value))
      select.selectedIndex = -1;
  });
  return (
    <select
      ref={(element) => {
        own.current = element;
        if (typeof ref === 'function') return ref(element);
        if (ref) ref.current = element;
      }}
      value={value}
      className={`select-arrow min-w-0 truncate ${CONTROL} ${LINE} ${className}`}
      {...native}
      {...useFieldState(native)}
    />
  );
}

export function TextArea({ className = '', ...native }: ComponentProps<'textarea'>) {
  return (
    <textarea
      className={`min-h-24 min-w-0 px-3 py-2 ${CONTROL} ${className}`}
      {...native}
      {...useFieldState(native)}
    />
  );
}

/** A check box with its words beside it; the whole line can be touched. */
export function CheckField({ children, className = '', ...native }: Omit<ComponentProps<'input'>, 'type'>) {
  return (
    <label
      className={`flex min-h-9 items-start gap-3 py-1.5 pointer-coarse:min-h-11 pointer-coarse:py-2.5 ${className}`}
    >
      <input type="checkbox" className="mt-0.5 size-5 shrink-0 accent-brand-deep" {...native} />
      <span className="min-w-0 select-none text-base">{children}</span>
    </label>
  );
}

/**
 * A button that asks for a file. It forgets its choice at once: the same file chosen again, after it was
 * corrected, must count as a new choice.
 */
export function FileButton({
  onFile,
  children,
  className = '',
  disabled,
  ...native
}: Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'value'> & { onFile: (file: File) => void }) {
  return (
    <label
      className={`key-edge relative inline-flex h-9 w-fit cursor-pointer select-none items-center gap-2 whitespace-nowrap rounded-key border border-line-strong bg-paper px-3 font-semibold text-sm hover:bg-paper-dim has-disabled:opacity-50 has-focus-visible:outline-3 has-focus-visible:outline-brand pointer-coarse:h-11 ${className}`}
    >
      <input
        type="file"
        disabled={disabled}
        className="sr-only"
        onChange={(event) => {
          const file = event.target.files?.[0];
          event.target.value = '';
          if (file) onFile(file);
        }}
        {...native}
      />
      {children}
    </label>
  );
}
