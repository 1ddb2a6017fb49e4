/** Names, numbers and signs of GLSL. */
const TOKEN =
  /0x[\da-f]+u?|(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?[uf]?|\w+|\+\+|--|[-+*/%<>=!]=|&&|\|\||\^\^|<<|>>|[^\s\w]/gi;
const COMMENT = /\/\*[\s\S]*?\*\/|\/\/.*/g;

/**
 * Without parameters the name alone is replaced; an empty list still demands brackets after the
 * name.
 */
interface Macro {
  readonly parameters?: readonly string[];
  readonly body: readonly string[];
}

const split = (text: string): string[] => text.match(TOKEN) ?? [];

/** The tokens of a shader once its directives have been obeyed. */
export function tokensOf(source: string): string[] {
  const macros = new Map<string, Macro>();
  const tokens: string[] = [];
  /** By each open condition: whether its text counts, and whether one of its branches has counted. */
  const conditions: { isOn: boolean; wasOn: boolean }[] = [];
  // Lines gather here up to the next directive, so a macro call may run over several of them.
  let waiting: string[] = [];
  const flush = (): void => {
    tokens.push(...expand(waiting, macros));
    waiting = [];
  };
  // A comment becomes a space, so that the words on both sides stay apart.
  for (const line of source.replace(COMMENT, ' ').replace(/\\\n/g, ' ').split('\n')) {
    const [, directive, rest = ''] = /^\s*#\s*(\w+)\s*(.*)/.exec(line) ?? [];
    const isOn = conditions.every((condition) => condition.isOn);
    if (directive === undefined) {
      if (isOn) waiting.push(...split(line));
      continue;
    }
    // Text before a directive must be expanded with the macros as they stood there, before a
    // define or undef changes them.
    flush();
    const current = conditions.at(-1)!;
    if (/^if/.test(directive)) {
      const holds = isOn && isTrue(directive === 'if' ? rest : `defined ${rest}`, macros) !== (directive === 'ifndef');
      // Inside text that is switched off, wasOn starts as true, so no later elif or else can
      // switch a branch on.
      conditions.push({ isOn: holds, wasOn: holds || !isOn });
    } else if (directive === 'elif' || directive === 'else') {
      current.isOn = !current.wasOn && (directive === 'else' || isTrue(rest, macros));
      current.wasOn ||= current.isOn;
    } else if (directive === 'endif') conditions.pop();
    else if (isOn && directive === 'define') {
      // Only a bracket that touches the name opens a parameter list; after a space it belongs to
      // the body.
      const [, name, parameters, body] = /^(\w+)(?:\(([^)]*)\))?(.*)/.exec(rest) as unknown as string[];
      macros.set(name!, { parameters: parameters?.split(',').map((one) => one.trim()), body: split(body!) });
    } else if (isOn && directive === 'undef') macros.delete(rest.trim());
  }
  flush();
  return tokens;
}

function isTrue(condition: string, macros: ReadonlyMap<string, Macro>): boolean {
  // This comes before expansion, which would replace the very names that are asked about. Names
  // left over afterwards count as 0.
  const known = condition.replace(/defined\s*\(?\s*(\w+)\s*\)?/g, (_, name) => (macros.has(name) ? '1' : '0'));
  const plain = expand(split(known), macros).map((token) => (/^[a-z_]/i.test(token) ? '0' : token));
  return Boolean(new Function(`return ${plain.join(' ')}`)());
}

/**
 * The names in open are being expanded already and stay as they are, so a macro that mentions
 * itself cannot recurse forever.
 */
function expand(tokens: readonly string[], macros: ReadonlyMap<string, Macro>, open: readonly string[] = []): string[] {
  const expanded: string[] = [];
  for (let at = 0; at < tokens.length; at++) {
    const token = tokens[at]!;
    const macro = open.includes(token) ? undefined : macros.get(token);
    if (!macro || (macro.parameters && tokens[at + 1] !== '(')) {
      expanded.push(token);
      continue;
    }
    let { body } = macro;
    if (macro.parameters) {
      const values: string[][] = [[]];
      let depth = 1;
      // Starts behind the opening bracket. Only commas at depth 1 part the arguments: in
      // MAX(f(a,b),c) the first is f(a,b), the second c.
      for (at += 2; depth > 0; at++) {
        const one = tokens[at]!;
        if (one === '(') depth++;
        else if (one === ')') depth--;
        if (one === ',' && depth === 1) values.push([]);
        else if (depth > 0) values.at(-1)!.push(one);
      }
      // The loop has stepped past the closing bracket, and the outer loop will step once more.
      at--;
      const handed = new Map(macro.parameters.map((name, index) => [name, expand(values[index] ?? [], macros, open)]));
      body = body.flatMap((one) => handed.get(one) ?? [one]);
    }
    expanded.push(...expand(body, macros, [...open, token]));
  }
  return expanded;
}
