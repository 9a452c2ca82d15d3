/*
 * Offers the switch for sold-out mode and, while it is on, a dialog that marks single options. The
 * mode and the menu belong to the order controller; only whether the dialog is open is kept here.
 * A touched option is sent to the server and the menu is then reloaded, so the new mark reaches
 * the dialog through its groups and not through a local copy.
 */
import { IconAdjustments, IconBan } from '@tabler/icons-react';
import { useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { MenuGroup } from '../../api/records/cafe.ts';
import { activeOptions } from '../../basket/options.ts';
import { ChoiceGrid, ChoiceKey } from '../../cafe-menu/choices/option-groups-picker.tsx';
import { localizedName, translate } from '../../language/translate.ts';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { SubsectionTitle } from '../../ui/headers.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';
import { useToastedActions } from '../use-toasted-actions.ts';
import { ToolButton } from './tool-button.tsx';

/** In sold-out mode a touch marks a product instead of selling it, and options can be marked too. */
export function SoldOutTools({ cafe }: { cafe: OrderController }) {
  const { menu, soldOutMode } = cafe;
  const [sheet, setSheet] = useState(false);
  // A group counts if it is active and at least one of its active options has soldOut defined, be
  // it true or false. A group whose options all leave it undefined is not offered, and without any
  // group the Options button does not appear. A menu that has not loaded gives an empty list.
  const groups =
    menu?.groups.filter(
      (group) => group.active && activeOptions(group).some(({ soldOut }) => soldOut !== undefined),
    ) ?? [];
  return (
    <>
      {/* Before the switch, which then stays where the finger left it. */}
      {soldOutMode && groups.length > 0 && (
        <ToolButton icon={IconAdjustments} onClick={() => setSheet(true)}>
          {translate('Options')}
        </ToolButton>
      )}
      <ToolButton
        icon={IconBan}
        variant={soldOutMode ? 'danger' : 'secondary'}
        aria-pressed={soldOutMode}
        onClick={() => cafe.setSoldOutMode(!soldOutMode)}
      >
        {translate('Mode épuisé')}
      </ToolButton>
      {sheet && (
        <SoldOutOptionsDialog groups={groups} onChanged={cafe.reloadMenu} onClose={() => setSheet(false)} />
      )}
    </>
  );
}

function SoldOutOptionsDialog({
  groups,
  onChanged,
  onClose,
}: {
  groups: readonly MenuGroup[];
  /**
   * Must settle only when the menu is reloaded, since the running action waits for it.
   */
  onChanged: () => Promise<void>;
  onClose: () => void;
}) {
  // One runner serves all groups, so a change to one option disables every key. The reload is part
  // of the action: the keys come free only after it, when soldOut is current. Freed earlier, a
  // second touch would compute !soldOut from the old value and send the same change again. An
  // option that leaves soldOut undefined is treated as false, so its first touch marks it.
  const { running, run } = useToastedActions();
  return (
    <Modal title={translate("Options épuisées aujourd'hui")} width={480} onClose={onClose}>
      <div className="grid gap-4">
        {groups.map((group) => (
          <section key={group.groupId}>
            <SubsectionTitle>{localizedName(group)}</SubsectionTitle>
            <ChoiceGrid>
              {activeOptions(group).map(({ optionId, soldOut = false, ...names }) => (
                <ChoiceKey
                  key={optionId}
                  chosen={soldOut}
                  detail={soldOut ? translate('Épuisé') : ''}
                  disabled={running !== null}
                  data-sends
                  onClick={() =>
                    run(optionId, () => recipesApi.setOptionSoldOut(optionId, !soldOut).then(onChanged))
                  }
                >
                  {localizedName(names)}
                </ChoiceKey>
              ))}
            </ChoiceGrid>
          </section>
        ))}
      </div>
    </Modal>
  );
}
