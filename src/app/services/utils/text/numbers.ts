const units = ['core.sizeb', 'core.sizekb', 'core.sizemb', 'core.sizegb', 'core.sizetb'] as const;

/** A size in its greatest whole unit. Sizes beyond the last unit stay in it: "2048 TB". */
export function scaleBytes(bytes: number, precision = 2): { size: number; unit: (typeof units)[number] } {
  let size = bytes;
  let index = 0;
  while (size >= 1024 && index < units.length - 1) {
    size /= 1024;
    index++;
  }
  return { size: index ? roundShortest(size, precision < 0 ? 2 : precision) : size, unit: units[index] };
}

// Moves the decimal point in the written number: a multiplication would bring its own error into the rounding.
function roundShortest(value: number, decimals: number): number {
  return Number(`${Math.round(Number(`${value}e${decimals}`))}e-${decimals}`);
}

/** Halves go up. */
export function roundToDecimals(num: number, decimals = 2): number {
  const factor = 10 ** decimals;
  return Math.round(num * factor) / factor;
}

/** 7 gives "07". */
export function twoDigits(num: number): string {
  return num < 10 ? `0${num}` : String(num);
}
