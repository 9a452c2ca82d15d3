import { badField, opt } from '../http/fields.ts';
import type { RouteModule } from '../http/route-context.ts';
import {
  loadPrinterSettings,
  parsePrinterSettings,
  savePrinterSettings,
} from '../printing/printer-settings.ts';
import { localeWithPack } from './locale-view.ts';

export const settingsRoutes: RouteModule = (route, { engine, config }) => {
  const { tenantId, dbPath } = config;

  route('GET', '/api/settings/locale', 'auth', () => localeWithPack(engine, tenantId));

  route('POST', '/api/settings/locale', 'manager', ({ actor, body }) => {
    engine.setLocaleSettings({ ...actor, timeZone: opt(body.timeZone), currency: opt(body.currency) });
    return localeWithPack(engine, tenantId);
  });

  route('GET', '/api/settings/tips', 'auth', () => engine.getTipSetting(tenantId));

  route('POST', '/api/settings/tips', 'manager', ({ actor, body: { enabled } }) => {
    if (typeof enabled !== 'boolean') throw badField('enabled must be true or false');
    return engine.setTipSetting({ ...actor, enabled });
  });

  route('GET', '/api/settings/printer', 'manager', () => loadPrinterSettings(dbPath));

  route('POST', '/api/settings/printer', 'manager', ({ body }) => {
    const settings = parsePrinterSettings(body, loadPrinterSettings(dbPath), engine.getCountryPack(tenantId));
    savePrinterSettings(dbPath, settings);
    return settings;
  });
};
