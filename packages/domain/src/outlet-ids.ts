/** The cloud may spell an outlet's id in other letters than the till: capital and small ones are the same. */
export function isSameOutlet(id: string, other: string | null): boolean {
  return id.toLowerCase() === other?.toLowerCase();
}
