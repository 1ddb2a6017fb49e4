import { expectKnown } from './picture';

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

/** Of each column, and as a share of the number. */
interface Slack {
  readonly least: readonly number[];
  readonly share: number;
}

/** Compares a table with the known one: the same rows, with numbers of about the same size. */
export async function expectTable(name: string, table: string, { least, share }: Slack): Promise<void> {
  await expectKnown(name, table, (known) => {
    const [rows, others] = [readTable(table), readTable(known)];
    const isAlike = ([row, numbers]: [string, number[]]): boolean =>
      numbers.every((number, at) => {
        const other = others.get(row)?.[at] ?? Number.NaN;
        return Math.abs(number - other) <= least[at]! + share * Math.abs(other);
      });
    return rows.size === others.size && [...rows].every(isAlike);
  });
}
