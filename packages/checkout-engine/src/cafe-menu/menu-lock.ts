import { cafeManager } from '../cafe/pack-switch.ts';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';

export class CafeMenuCloudManagedError extends Error {
  readonly version: number;

  constructor(version: number) {
    super(`the café menu is managed from the web dashboard (version ${version}); edit it there`);
    this.version = version;
  }
}

const CLOUD_VERSION = `SELECT applied_version AS version FROM cafe_cloud_menu
  WHERE tenant_id = ? AND source = 'cloud'`;

/** The version in use while the back office writes the menu; null while the till does. */
function cloudMenuManaged(db: Db, tenantId: string): { version: number } | null {
  return db.get<{ version: number }>(CLOUD_VERSION, tenantId) ?? null;
}

/** Who may not edit a menu at all is told that, and not where it is edited. */
function assertCafeMenuEditable(ctx: EngineContext, p: StaffRequest): void {
  const managed = cloudMenuManaged(ctx.db, p.tenantId);
  if (!managed) return;
  permittedAuthor(ctx, p, 'cafe.settings', 'edit the café menu');
  throw new CafeMenuCloudManagedError(managed.version);
}

/** The gate before every edit of the menu. */
export function menuEditor(ctx: EngineContext, p: StaffRequest, action: string): Author {
  assertCafeMenuEditable(ctx, p);
  return cafeManager(ctx, p, action);
}
