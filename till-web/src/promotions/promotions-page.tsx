import { promotionAppliesAtOutlet, promotionUses } from '@kavru/domain/promotion-rules';
import { IconDiscount, IconPlus } from '@tabler/icons-react';
import { useMemo, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { promotionsApi } from '../api/calls/promotions-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Catalogue } from '../api/records/catalogue.ts';
import type { Promotion, PromotionOutlets } from '../api/records/promotions.ts';
import { localizedNameOr } from '../language/localized-names.ts';
import { translate } from '../language/translate.ts';
import { LoyaltyEarningCard, PointsPaymentCard } from '../loyalty/loyalty-cards.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { Card, PageHeader } from '../ui/headers.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Badge, EmptyState } from '../ui/notices.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { PromotionEditor } from './promotion-editor.tsx';
import { formatPromotionTime, outletLabel, promotionRuleText } from './promotion-texts.ts';

/** Promotions are never deleted: one that is switched off stays in the list, and on the tickets it was given to. */
export default function PromotionsPage() {
  const { data, error, reload } = useApiData(promotionsApi.list);
  const catalogue = useApiData(() => tillApi.catalogue()).data;
  const [editing, setEditing] = useState<{ promotion?: Promotion }>();
  const newPromotion = (
    <Button variant="primary" size="touch" disabled={!data} onClick={() => setEditing({})}>
      <IconPlus aria-hidden size={20} />
      {translate('Nouvelle promotion')}
    </Button>
  );

  return (
    <>
      <PageHeader
        title={translate('Promotions et fidélité')}
        sub={translate(
          'Appliquées automatiquement à la caisse : une promotion par ligne (la plus avantageuse pour le client) et une sur le ticket.',
        )}
        actions={newPromotion}
      />
      <div className="grid grid-cols-1 gap-4">
        <Card className="p-0">
          {error !== undefined || !data ? (
            <LoadState data={data} error={error} className="m-3" />
          ) : data.promotions.length === 0 ? (
            <EmptyState
              icon={<IconDiscount size={28} />}
              title={translate('Aucune promotion')}
              sub={translate("Créez une réduction, un lot ou une remise dès un montant d'achat.")}
              action={newPromotion}
            />
          ) : (
            <Promotions {...data} catalogue={catalogue} onOpen={(promotion) => setEditing({ promotion })} />
          )}
        </Card>
        <LoyaltyEarningCard />
        <PointsPaymentCard />
      </div>
      {data && editing && (
        <PromotionEditor
          promotion={editing.promotion}
          catalogue={catalogue}
          outlets={data.outlets}
          onClose={() => {
            setEditing(undefined);
            void reload();
          }}
        />
      )}
    </>
  );
}

function Promotions({
  promotions,
  outlets,
  catalogue,
  onOpen,
}: {
  promotions: readonly Promotion[];
  outlets: PromotionOutlets;
  catalogue: Catalogue | undefined;
  onOpen: (promotion: Promotion) => void;
}) {
  const { shown, more } = useLongList(promotions);
  const products = useMemo(
    () => new Map(catalogue?.products.map((one) => [one.productId, one])),
    [catalogue],
  );

  function targetOf({ kind, targetKind, targetId }: Promotion): string {
    if (!promotionUses(kind, 'target')) return translate('Tout le ticket');
    if (targetKind === 'all') return translate('Tous les produits');
    if (!catalogue) return '…';
    if (targetKind === 'product')
      return localizedNameOr(products.get(targetId ?? ''), translate('Produit supprimé'));
    return translate('Catégorie : {c}', {
      c: catalogue.categories.find(({ categoryId }) => categoryId === targetId)?.nameFr ?? '?',
    });
  }

  return (
    <>
      <Table>
        <thead>
          <tr>
            <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
            <TableHeaderCell>{translate('Règle')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate("S'applique à")}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Période')}</TableHeaderCell>
            <TableHeaderCell secondary>{translate('Magasins')}</TableHeaderCell>
            <TableHeaderCell>{translate('Statut')}</TableHeaderCell>
          </tr>
        </thead>
        <tbody>
          {shown.map((promotion) => (
            <TableRow key={promotion.promotionId} onClick={() => onOpen(promotion)}>
              <TableCell>
                <bdi className="font-semibold">{promotion.name}</bdi>{' '}
                {promotion.origin === 'central' && <Badge tone="brand">{translate('Centrale')}</Badge>}
              </TableCell>
              <TableCell mono>
                <bdi>{promotionRuleText(promotion)}</bdi>
              </TableCell>
              <TableCell secondary>
                <bdi>{targetOf(promotion)}</bdi>
              </TableCell>
              <TableCell secondary>
                <LeftToRight>
                  <span className="whitespace-nowrap">{formatPromotionTime(promotion.startsAt)}</span>{' '}
                  <span className="inline-block rtl:-scale-x-100">→</span>{' '}
                  <span className="whitespace-nowrap">{formatPromotionTime(promotion.endsAt)}</span>
                </LeftToRight>
              </TableCell>
              <TableCell secondary>
                {promotion.outletIds?.map((id) => outletLabel(outlets, id)).join(', ') ??
                  translate('Tous les magasins')}
              </TableCell>
              <TableCell>
                <Status promotion={promotion} outlets={outlets} />
              </TableCell>
            </TableRow>
          ))}
        </tbody>
      </Table>
      {more}
    </>
  );
}

function Status({ promotion, outlets }: { promotion: Promotion; outlets: PromotionOutlets }) {
  if (!promotion.active) return <Badge>{translate('Désactivée')}</Badge>;
  if (!promotionAppliesAtOutlet(promotion, outlets.currentOutletId))
    return <Badge tone="warn">{translate('Pas dans ce magasin')}</Badge>;
  return (
    <Badge dot tone="ok">
      {translate('Active')}
    </Badge>
  );
}
