import { IconKey, IconKeyboard, IconLanguage, IconSwitchHorizontal } from '@tabler/icons-react';
import { type ComponentProps, useState } from 'react';
import { useSession } from '../../api/session.ts';
import { announce } from '../../base/window-events.ts';
import { formatTime } from '../../format/dates.ts';
import { translate } from '../../language/translate.ts';
import { InitialsBadge, ROLE_LABELS } from '../../staff/person.tsx';
import { LanguageSwitcher } from '../../ui/buttons/language-switcher.tsx';
import { KeyCap } from '../../ui/key-cap.tsx';
import { lazyPart } from '../../ui/lazy-page.tsx';
import { HeaderPanel } from './header-panel.tsx';

const ChangeOwnPinDialog = lazyPart(
  async () => (await import('../../staff/pin-dialogs.tsx')).ChangeOwnPinDialog,
);

/** With so few backup codes left it is time for new ones. */
const FEW_CODES = 2;

/** The person at the till, and what they do for themselves. */
export function UserMenu() {
  const { me, logout } = useSession();
  const [open, setOpen] = useState(false);
  const [changingPin, setChangingPin] = useState(false);
  const { staff, backupCodesRemaining: codes } = me;

  return (
    <>
      <HeaderPanel
        open={open}
        onClose={() => setOpen(false)}
        trigger={
          <button
            type="button"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
            className="flex min-h-11 min-w-11 items-center justify-center gap-2 rounded-key px-0.5 text-start hover:bg-ink/8 sm:px-2"
          >
            <InitialsBadge name={staff.displayName} />
            <span className="max-w-60 max-sm:sr-only">
              <span className="block truncate font-semibold text-sm leading-5">{staff.displayName}</span>
              <span className="block truncate text-ink-soft text-xs leading-4">
                {ROLE_LABELS[staff.role]}
              </span>
            </span>
          </button>
        }
      >
        <div className="text-ink-soft text-sm">
          <p>{translate("Session jusqu'à {time}", { time: formatTime(staff.expiresAt) })}</p>
          {codes !== null && (
            <p className={codes <= FEW_CODES ? 'font-semibold text-warn' : ''}>
              {translate('{n} code(s) de secours restant(s)', { n: codes })}
            </p>
          )}
        </div>
        <div className="-mx-2 my-2 border-line border-y py-2">
          <MenuRow onClick={logout}>
            <IconSwitchHorizontal aria-hidden size={20} />
            {translate("Changer d'utilisateur")}
          </MenuRow>
          <MenuRow
            onClick={() => {
              setOpen(false);
              setChangingPin(true);
            }}
          >
            <IconKey aria-hidden size={20} />
            {translate('Changer mon code PIN')}
          </MenuRow>
          <MenuRow
            onClick={() => {
              setOpen(false);
              announce('kavru:shortcuts');
            }}
          >
            <IconKeyboard aria-hidden size={20} />
            <span className="grow">{translate('Raccourcis clavier')}</span>
            <KeyCap>?</KeyCap>
          </MenuRow>
        </div>
        <div className="flex flex-wrap items-center justify-between gap-2 text-sm">
          <span className="flex items-center gap-3">
            <IconLanguage aria-hidden size={20} />
            {translate('Langue')}
          </span>
          <LanguageSwitcher />
        </div>
      </HeaderPanel>
      {changingPin && <ChangeOwnPinDialog onClose={() => setChangingPin(false)} />}
    </>
  );
}

function MenuRow(native: ComponentProps<'button'>) {
  return (
    <button
      type="button"
      className="flex min-h-11 w-full items-center gap-3 rounded-key px-2 text-start text-sm hover:bg-paper-dim active:bg-counter"
      {...native}
    />
  );
}
