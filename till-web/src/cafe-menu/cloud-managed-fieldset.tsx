import type { ReactNode } from 'react';
import { translate } from '../language/translate.ts';
import { Alert } from '../ui/notices.tsx';
import { cloudMenuNotice, useCloudMenuManaged, useCloudMenuView } from './cloud-menu.ts';

export function CloudMenuManagedNotice() {
  const notice = cloudMenuNotice(useCloudMenuView().view?.status);
  return (
    notice && (
      <Alert tone="brand" className="mb-3">
        {translate(notice.text, notice.vars)}
      </Alert>
    )
  );
}

/** Holds what edits the menu. While the web manages it, this says so and lets nothing be changed. */
export function CloudManagedFieldset({ children }: { children: ReactNode }) {
  const { managed } = useCloudMenuManaged();
  return (
    <>
      <CloudMenuManagedNotice />
      <fieldset disabled={managed} className="min-w-0">
        {children}
      </fieldset>
    </>
  );
}
