/** An option chosen on a café line, for example "oat milk", or "extra shot" twice. */
export interface ChosenOption {
  optionId: string;
  /** How many times the option is chosen; absent means once. */
  quantity?: number | null | undefined;
}

export function optionUnits(option: ChosenOption): number {
  return typeof option.quantity === 'number' && option.quantity > 1 ? option.quantity : 1;
}

/** The identity of a selection, whatever the order in which the options were tapped. */
export function optionKeys(options: readonly ChosenOption[]): string[] {
  return options
    .map((option) => {
      const units = optionUnits(option);
      return units > 1 ? `${option.optionId}*${units}` : option.optionId;
    })
    .sort();
}

/** The chosen options one by one: an option taken twice comes twice. */
export function expandOptionIds(options: readonly ChosenOption[] | null | undefined): string[] {
  return (options ?? []).flatMap((option) => Array<string>(optionUnits(option)).fill(option.optionId));
}
