/*
 * Previews a product's photo and lets the user choose, replace or remove it. The choice is not
 * kept here: it goes up through `onChange` and comes back as `change`, which is laid over the
 * stored photo. A chosen file is prepared before it is passed on, and a failure there is shown as
 * a message below the buttons.
 */
import { IconLoader2, IconPhotoOff } from '@tabler/icons-react';
import { useId, useState } from 'react';
import type { Product } from '../../api/records/catalogue.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { PhotoError, prepareProductPhoto, productImageUrl } from '../../products/product-photo.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { FieldError, FileButton } from '../../ui/forms/fields.tsx';
import type { PhotoChange } from './product-draft.ts';

/**
 * The keys are the codes that a `PhotoError` carries; the code picks the message.
 */
const PHOTO_ERROR_MESSAGES = markTranslatable({
  not_an_image: "Ce fichier n'est pas une image.",
  source_too_large: 'Photo trop lourde (20 Mo au plus).',
  unreadable: 'Impossible de lire cette image. Essayez une photo JPEG ou PNG.',
});

/** The choice reaches the till only with the product's own save. */
export function ProductPhotoPicker({
  product,
  change,
  onChange,
}: {
  product: Product | undefined;
  /**
   * `undefined` leaves the stored photo alone, `null` removes it, and any other value is the
   * source of the new image.
   */
  change: PhotoChange;
  onChange: (change: PhotoChange) => void;
}) {
  const errorId = useId();
  const [preparing, setPreparing] = useState(false);
  const [problem, setProblem] = useState<PhotoError['code']>();
  const stored = product?.imageHash ? productImageUrl(product.productId, product.imageHash) : null;
  // Compared with `undefined` and not written with `??`, because `null` means removed and must not
  // bring the stored photo back.
  const shown = change === undefined ? stored : change;

  async function choose(file: File): Promise<void> {
    setProblem(undefined);
    setPreparing(true);
    try {
      // Called only once the preparation has succeeded, so a file that fails leaves the earlier
      // choice as it was.
      onChange(await prepareProductPhoto(file));
    } catch (error) {
      // Errors of any other kind have no code, and are reported as an unreadable image.
      setProblem(error instanceof PhotoError ? error.code : 'unreadable');
    } finally {
      // Runs after a failure too; otherwise the file button would stay disabled.
      setPreparing(false);
    }
  }

  // The second button depends on what is shown. With a photo in view it sends `null`; with a
  // stored photo that was just removed it sends `undefined`, which brings it back. For a new
  // product, removing the chosen photo leaves neither, and the button disappears.
  return (
    <div className="col-span-full">
      <p className="mb-1 font-semibold text-sm">{translate('Photo')}</p>
      <div className="flex items-start gap-4">
        <div className="grid size-24 shrink-0 place-items-center overflow-hidden rounded-key border border-line bg-paper-dim text-ink-soft">
          {shown ? (
            <img src={shown} alt={translate('Photo du produit')} className="size-full object-cover" />
          ) : (
            <IconPhotoOff aria-hidden size={28} />
          )}
        </div>
        <div className="min-w-0">
          <div className="flex flex-wrap gap-2">
            <FileButton
              accept="image/jpeg,image/png,image/webp,image/heic,image/*"
              aria-describedby={problem && errorId}
              disabled={preparing}
              onFile={choose}
            >
              {preparing && <IconLoader2 aria-hidden size={18} className="animate-spin" />}
              {shown ? translate('Changer la photo') : translate('Ajouter une photo')}
            </FileButton>
            {(shown || stored) && (
              <Button variant="ghost" onClick={() => onChange(shown ? null : undefined)}>
                {shown ? translate('Retirer') : translate('Garder la photo')}
              </Button>
            )}
          </div>
          <p className="mt-1 text-ink-soft text-xs">
            {translate('Affichée sur la touche du produit en caisse. Recadrée au carré.')}
          </p>
          {problem && <FieldError id={errorId}>{translate(PHOTO_ERROR_MESSAGES[problem])}</FieldError>}
        </div>
      </div>
    </div>
  );
}
