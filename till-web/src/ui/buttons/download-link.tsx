import { IconDownload } from '@tabler/icons-react';
import type { ComponentProps } from 'react';

/** A file that the browser fetches by itself, drawn as a button. The till names the file. */
export function DownloadLink({
  href,
  disabled = false,
  primary = false,
  icon: Icon = IconDownload,
  className = '',
  children,
  ...native
}: ComponentProps<'a'> & { disabled?: boolean; primary?: boolean; icon?: typeof IconDownload }) {
  const look = primary
    ? 'min-h-11 bg-brand-deep px-4 text-paper hover:bg-brand'
    : 'min-h-9 border border-line-strong bg-paper px-3 text-sm hover:bg-paper-dim pointer-coarse:min-h-11';
  return (
    <a
      download
      href={disabled ? undefined : href}
      aria-disabled={disabled || undefined}
      className={`key-edge inline-flex max-w-full shrink-0 select-none items-center justify-center gap-2 rounded-key font-semibold aria-disabled:pointer-events-none aria-disabled:opacity-50 ${look} ${className}`}
      {...native}
    >
      <Icon aria-hidden size={18} className="shrink-0" />
      {children}
    </a>
  );
}
