import { tillRequests } from './request.ts';

const { get } = tillRequests({ sessionAware: false, announcing: true });

/** Articles that differ only in size, colour or the like, and are sold under one name. */
export interface ProductFamily {
  familyId: string;
  nameFr: string;
  nameAr: string | null;
  /** "Taille", "Couleur": what tells the variants apart, in this order. */
  attributeNames: readonly string[];
}

export const lotsApi = {
  families: () => get<{ families: readonly ProductFamily[] }>('/api/families'),
};
