import { IconAlertTriangle, IconCircleCheck } from '@tabler/icons-react';
import { createContext, type ReactNode, useCallback, useContext, useRef, useState } from 'react';
import { createPortal } from 'react-dom';

type ToastTone = 'ok' | 'bad';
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
        // Touches pass through: the next sale may have begun.
        <div
          role="status"
          aria-live="polite"
          className="toast-place pointer-events-none z-60 flex flex-col items-start gap-1"
        >
          {toasts.map(({ id, tone, text }) => (
            <div
              key={id}
              className={`flex min-w-[min(13.5rem,100%)] max-w-full items-start gap-2.5 rounded-panel px-3 py-2 font-semibold text-paper text-sm shadow-dialog md:py-3 ${tone === 'ok' ? 'bg-ok' : 'bg-bad'}`}
            >
              {tone === 'ok' ? (
                <IconCircleCheck aria-hidden size={20} className="shrink-0" />
              ) : (
                <IconAlertTriangle aria-hidden size={20} className="shrink-0" />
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
