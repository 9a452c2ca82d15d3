import type { TaxCategory } from '../../api/records/catalogue.ts';
import { formatQuantity } from '../../format/money.ts';

export const percentText = (rate: string) => `${formatQuantity(rate)} %`;

/** How a rate stands among others to choose from. */
export const taxChoiceText = ({ name, ratePercent }: TaxCategory) => `${name} (${percentText(ratePercent)})`;
