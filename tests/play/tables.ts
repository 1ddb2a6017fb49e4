const NAME = 40;
const NUMBER = 8;

const inColumns = (cells: readonly (string | number)[]): string =>
  cells.map((cell) => `${cell}`.padStart(NUMBER)).join('');

/** A row of numbers for each name, in the order of the alphabet. */
export function writeTable(titles: readonly string[], rows: Iterable<readonly [string, readonly number[]]>): string {
  const lines = [...rows].map(([name, numbers]) => name.slice(0, NAME - 1).padEnd(NAME) + inColumns(numbers));
  return [''.padEnd(NAME) + inColumns(titles), ...lines.sort()].join('\n');
}

export function readTable(table: string): Map<string, number[]> {
  const [, ...lines] = table.split('\n');
  return new Map(lines.map((line) => [line.slice(0, NAME), line.slice(NAME).trim().split(/\s+/).map(Number)]));
}
