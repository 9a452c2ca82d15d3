import { IconAlertTriangle, IconCircleCheck } from '@tabler/icons-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { createPortal } from 'react-dom';

export type ToastTone = 'ok' | 'bad';
export type ShowToast = (text: string, tone?: ToastTone) => void;

interface Toast {
  id: number;
  tone: ToastTone;
  text: string;
}

/** A refusal takes longer to read than a confirmation. */
const SHOWN_MS: Record<ToastTone, number> = { ok: 3200, bad: 6000 };

const ToastContext = createContext<ShowToast>(() => {});

export function useToast(): ShowToast {
  return useContext(ToastContext);
}

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, setToasts] = useState<readonly Toast[]>([]);
  const lastId = useRef(0);

  const show = useCallback<ShowToast>((text, tone = 'ok') => {
    lastId.current += 1;
    const toast = { id: lastId.current, tone, text };
    setToasts((shown) => [...shown, toast]);
    setTimeout(() => setToasts((shown) => shown.filter((other) => other.id !== toast.id)), SHOWN_MS[tone]);
  }, []);

  return (
    <ToastContext value={show}>
      {children}
      {createPortal(
        // Over the header, and letting touches through: nothing that is needed to sell stands there.
        <div
          role="status"
          aria-live="polite"
          className="pointer-events-none fixed inset-x-4 top-1 z-60 mx-auto flex max-w-120 flex-col gap-2"
        >
          {toasts.map(({ id, tone, text }) => (
            <div
              key={id}
              className="flex items-start gap-2.5 rounded-panel bg-night px-4 py-3 text-on-night shadow-dialog"
            >
              {tone === 'ok' ? (
                <IconCircleCheck aria-hidden size={22} className="shrink-0 text-[#6fdca5]" />
              ) : (
                <IconAlertTriangle aria-hidden size={22} className="shrink-0 text-[#ffb4a3]" />
              )}
              <span className="min-w-0 break-words">{text}</span>
            </div>
          ))}
        </div>,
        document.body,
      )}
    </ToastContext>
  );
}
