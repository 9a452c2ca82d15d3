import { tillRequests } from '../request.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

export const backupApi = {
  list: () => call('GET /api/backups'),
  create: () => call('POST /api/backup'),
};
