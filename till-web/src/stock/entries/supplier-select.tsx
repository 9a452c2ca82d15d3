import type { ComponentProps } from 'react';
import { translate } from '../../language/translate.ts';
import { Select } from '../../ui/forms/fields.tsx';
import type { SupplierName } from './stock-entries.ts';

/** The empty value names no supplier. */
export function SupplierSelect({
  suppliers,
  ...select
}: ComponentProps<'select'> & { suppliers: readonly SupplierName[] }) {
  return (
    <Select {...select}>
      <option value="">{translate('Non précisé')}</option>
      {suppliers.map(({ supplierId, displayName }) => (
        <option key={supplierId} value={supplierId}>
          {displayName}
        </option>
      ))}
    </Select>
  );
}
