import { IconCircle, IconCircleCheck } from '@tabler/icons-react';

export function StepStateIcon({ done, size = 24 }: { done: boolean; size?: number }) {
  const Mark = done ? IconCircleCheck : IconCircle;
  return <Mark aria-hidden size={size} className={`shrink-0 ${done ? 'text-ok' : 'text-ink-soft'}`} />;
}
