/** To be given as `ref` to what appears in answer to a touch: it may stand beyond the edge of what is scrolled. */
export function bringIntoView(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' });
}
