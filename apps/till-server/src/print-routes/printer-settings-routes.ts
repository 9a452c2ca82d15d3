import { unread } from '../http/declared-fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import type { HeaderSettings } from '../printing/documents/store-header.ts';
import {
  loadPrinterSettings,
  type PrinterSettings,
  parsePrinterSettings,
  savePrinterSettings,
} from '../printing/settings/printer-settings.ts';

/** What it does not name stays as it is. */
type PrinterChange = Partial<Omit<PrinterSettings, 'header'> & { header: Partial<HeaderSettings> }>;

export const printerSettingsRoutes = ({ engine, config: { tenantId, dbPath } }: Till) => [
  route('GET /api/settings/printer', 'manager', () => loadPrinterSettings(dbPath)),

  route('POST /api/settings/printer', 'manager', { body: unread<PrinterChange>() }, ({ body }) => {
    const settings = parsePrinterSettings(body, loadPrinterSettings(dbPath), engine.getCountryPack(tenantId));
    savePrinterSettings(dbPath, settings);
    return settings;
  }),
];
