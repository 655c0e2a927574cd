const UNITS = ['B', 'kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** Like "31.9 GB": what would read "1000.0 kB" is a megabyte. */
export function humanFileSize(bytes: number): string {
  let unit = 0;
  let size = bytes;
  while (Number(size.toFixed(unit && 1)) >= 1000 && unit < UNITS.length - 1) {
    size /= 1000;
    unit++;
  }
  return `${unit ? size.toFixed(1) : size} ${UNITS[unit]}`;
}
