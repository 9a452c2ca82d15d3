/*
 * Compares what dishes with a recipe earned with what their recipes would give today.
 * CafeMarginsTab shows the totals in four tiles and the products in a table, whose file is offered
 * by FileCard. Explanations goes below the table and tells which sales it leaves out, so that its
 * total can be reconciled with the period's. Amounts and percentages come from the report; only
 * the gap between the two margins is worked out for each row, by marginGapPoints.
 */
import type { CafeReport } from '../../api/records/reports.ts';
import { formatPercent } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { translateRich } from '../../ui/values/rich-text.tsx';
import { CardFootnote } from '../report-parts.tsx';
import { amountInText, productName } from '../report-texts.ts';
import { marginGapPoints } from './cafe-texts.ts';
import { FileCard } from './report-files.tsx';

/**
 * The section must be present before the tab is rendered; nothing below checks for its absence.
 */
type Props = { margins: NonNullable<CafeReport['margins']> };

/** What the dishes with a recipe earned, beside what their recipes promise today. */
export function CafeMarginsTab({ margins }: Props) {
  const { total } = margins;
  // The tiles and the table use the same figures at two levels: margins.total for the period,
  // margins.products for each row. The gap is given the realised percentage first and the
  // theoretical one second, both as the report holds them and not as the formatted text of the
  // columns beside it.
  return (
    <>
      <FigureTiles>
        <FigureTile label={translate('CA net HT')}>
          <Money value={total.netRevenue} />
        </FigureTile>
        <FigureTile label={translate('Coût comptabilisé')}>
          <Money value={total.cost} />
        </FigureTile>
        <FigureTile label={translate('Marge réalisée')}>
          <Money value={total.margin} />
        </FigureTile>
        <FigureTile label={translate('Marge réalisée (%)')}>
          <LeftToRight>{formatPercent(total.marginPercent)}</LeftToRight>
        </FigureTile>
      </FigureTiles>
      <FileCard
        kind="cafe-margins"
        title={translate('Marge par produit')}
        empty={translate('Aucun article vendu avec une recette sur la période.')}
        rows={margins.products}
        columns={(column) => [
          column.text(translate('Produit'), productName),
          column.quantity(translate('Quantité nette'), (row) => row.quantity, { secondary: true }),
          column.money(translate('CA net HT'), (row) => row.netRevenue, { secondary: true }),
          column.money(translate('Coût comptabilisé'), (row) => row.cost, { secondary: true }),
          column.money(translate('Marge'), (row) => row.margin, { strong: true }),
          column.figure(translate('Marge réalisée (%)'), (row) => formatPercent(row.marginPercent)),
          column.figure(translate("Marge théorique aujourd'hui (%)"), (row) =>
            formatPercent(row.theoreticalMarginPercent),
          ),
          column.figure(
            translate('Écart (points)'),
            (row) => marginGapPoints(row.marginPercent, row.theoreticalMarginPercent),
            { secondary: true },
          ),
        ]}
      >
        <Explanations margins={margins} />
      </FileCard>
    </>
  );
}

/**
 * Accounts for the sales missing from the table. As the sentence puts it, a table of 900 with 80
 * of lines without a recipe and 20 of lines at unknown cost belongs to a period of 1000. That last
 * figure is netSubtotal, taken as it is and not added up here, so all three parts must be in it
 * already. The total is an element, not text, hence translateRich in the last paragraph.
 */
function Explanations({ margins: { noRecipe, unknownCost, netSubtotal } }: Props) {
  return (
    <CardFootnote>
      <p>
        {translate(
          'Coût comptabilisé : le coût des ingrédients déduit à chaque vente (coût moyen du moment), moins ce que les retours ont remis en stock. Les pertes (articles préparés puis retournés, annulations en cuisine, casse) ne sont pas déduites : voir Recettes et coûts › Pertes.',
        )}
      </p>
      <p>
        {translate(
          "Marge théorique : recette, coût et prix d'aujourd'hui, avec les options par défaut. Un écart vient des options choisies, des remises ou d'un coût qui a changé.",
        )}
      </p>
      <p>
        {translateRich(
          "Hors de ce tableau : {noRecipe} lignes sans recette ({noRecipeHt} HT) et {unknown} lignes au coût inconnu, exclues ({unknownHt} HT). Avec elles, le CA net HT de la période est {total}, comme dans l'onglet Ventes.",
          {
            noRecipe: noRecipe.lines,
            noRecipeHt: amountInText(noRecipe.netRevenue),
            unknown: unknownCost.lines,
            unknownHt: amountInText(unknownCost.netRevenue),
            total: <strong className="text-ink">{amountInText(netSubtotal)}</strong>,
          },
        )}
      </p>
    </CardFootnote>
  );
}
