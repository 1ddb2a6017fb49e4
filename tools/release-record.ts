import { execFileSync } from 'node:child_process';

/** Says which sources a build was made of; a copy without its history says only that it is a web build. */
export function releaseRecord(root: string): Record<string, unknown> {
  const git = (...command: string[]): string | null => {
    try {
      return execFileSync('git', command, { cwd: root, encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] }).trim();
    } catch {
      return null;
    }
  };
  const commit = git('rev-parse', 'HEAD');
  return {
    id: `korvant-web-${commit?.slice(0, 12) ?? 'unversioned'}`,
    sourceSnapshot: git('rev-parse', 'HEAD^{tree}'),
    gitBaseCommit: commit,
    workingTreeSnapshot: git('status', '--porcelain') !== '',
    distribution: 'web',
    androidUpdated: false,
  };
}
