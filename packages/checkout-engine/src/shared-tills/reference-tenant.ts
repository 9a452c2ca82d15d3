/** The tenant id under which copies of other tills' sales are kept. */
export function refTenant(tenantId: string): string {
  return `${tenantId}#ref`;
}

export function isRefTenant(tenantId: string, rowTenant: string): boolean {
  return rowTenant === refTenant(tenantId);
}
