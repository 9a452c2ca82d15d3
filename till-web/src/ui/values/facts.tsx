import type { ReactNode } from 'react';

/** Names with a few words each, in two columns. */
export function Facts({ children }: { children: ReactNode }) {
  return <dl className="grid grid-cols-2 gap-x-4 gap-y-3">{children}</dl>;
}

export function Fact({
  label,
  below,
  wide = false,
  children,
}: {
  label: string;
  below?: ReactNode;
  wide?: boolean;
  children: ReactNode;
}) {
  return (
    <div className={`min-w-0 ${wide ? 'col-span-full' : ''}`}>
      <dt className="text-ink-soft text-sm">{label}</dt>
      <dd className="break-words font-semibold">{children}</dd>
      {below && <dd className="break-words text-sm">{below}</dd>}
    </div>
  );
}
