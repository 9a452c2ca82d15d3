/*
 * Lists the products and options that depend on ingredients that have run out, and marks the
 * ticked ones as sold out. All entries start ticked. Confirming sends one request per ticked
 * entry, announces the changed menu and then calls `onDone`. Confirming needs at least one tick,
 * and the dialog cannot be closed while the requests run.
 */
import { useId, useState } from 'react';
import { cafeApi } from '../api/calls/cafe-api.ts';
import { recipesApi } from '../api/calls/recipes-api.ts';
import type { Depletion } from '../api/records/cafe.ts';
import { announce } from '../base/window-events.ts';
import { localizedName, translate } from '../language/translate.ts';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { CheckField } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';

/** Takes off today's menu what is made of ingredients that have run out, but for what somebody unticks. */
export function MarkSoldOutDialog({
  items,
  onClose,
  onDone,
}: {
  items: readonly Depletion[];
  onClose: () => void;
  onDone: () => void;
}) {
  // Ties the confirm button in the footer to the form in the body, as the button sits outside that
  // form.
  const formId = useId();
  // Holds the ids that were unticked, so an empty list means everything is ticked. Products and
  // options share it, which relies on their ids being distinct.
  const [kept, setKept] = useState<readonly string[]>([]);
  // Two ingredients can lead to the same product. If milk and coffee both list a latte, it gets
  // one checkbox and one request.
  const products = uniqueById(
    items.flatMap((item) => item.products.map((one) => ({ ...one, id: one.productId }))),
  );
  const options = uniqueById(
    items.flatMap((item) => item.options.map((one) => ({ ...one, id: one.optionId }))),
  );
  const isTicked = ({ id }: { id: string }) => !kept.includes(id);
  const form = useSubmit(
    async () => {
      // Requests go one at a time, products before options. A failure ends the run there: earlier
      // entries have been sent, later ones have not, and the announcement is skipped.
      for (const { id } of products.filter(isTicked)) await cafeApi.setSoldOut(id, true);
      for (const { id } of options.filter(isTicked)) await recipesApi.setOptionSoldOut(id, true);
      announce('kavru:cafe-menu');
    },
    { onDone },
  );

  // Gives `false` for an empty list, which React draws as nothing, so no title stands alone.
  const section = (title: string, entries: readonly { id: string; nameFr: string }[]) =>
    entries.length > 0 && (
      <section>
        <SubsectionTitle>{title}</SubsectionTitle>
        {entries.map(({ id, nameFr }) => (
          <CheckField
            key={id}
            checked={isTicked({ id })}
            onChange={({ target }) =>
              setKept(target.checked ? kept.filter((other) => other !== id) : [...kept, id])
            }
          >
            <bdi>{nameFr}</bdi>
          </CheckField>
        ))}
      </section>
    );

  return (
    <Modal
      title={translate("Marquer épuisé aujourd'hui")}
      width={480}
      onClose={form.busy ? undefined : onClose}
      footer={
        <FormFooter
          {...form}
          form={formId}
          action={translate('Confirmer')}
          ready={[...products, ...options].some(isTicked)}
          onCancel={onClose}
        />
      }
    >
      <form id={formId} className="grid gap-4" onSubmit={form.submit}>
        <p>
          {translate(
            "Plus de stock pour : {names}. Ce qui en dépend peut être marqué épuisé pour aujourd'hui.",
            {
              names: items.map(localizedName).join(', '),
            },
          )}
        </p>
        {section(translate('Produits'), products)}
        {section(translate('Options'), options)}
      </form>
    </Modal>
  );
}

/** The first record of each id, in the order of the list. */
function uniqueById<T extends { id: string }>(records: readonly T[]): T[] {
  // A `Map` iterates in the order of insertion, and the `has` test keeps a later duplicate from
  // replacing the first record.
  const seen = new Map<string, T>();
  for (const record of records) if (!seen.has(record.id)) seen.set(record.id, record);
  return [...seen.values()];
}
