import type { ProductFamily } from './records/catalogue.ts';
import { tillRequests } from './request.ts';

const { get } = tillRequests({ sessionAware: false, announcing: true });

export const lotsApi = {
  families: () => get<{ families: readonly ProductFamily[] }>('/api/families'),
};
