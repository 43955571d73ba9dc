import { itemTypesFor } from '@tevu/contracts/conversation-item-types';

/** A condition on the column `item_type`. */
export const itemTypeSqlFilter = (purpose: Parameters<typeof itemTypesFor>[0]): string => {
  const { types, prefixes } = itemTypesFor(purpose);
  const names = types.map((type) => `'${type ?? ''}'`).join(', ');
  return `(coalesce(item_type, '') IN (${names})${prefixes.map((prefix) => ` OR item_type GLOB '${prefix}*'`).join('')})`;
};
