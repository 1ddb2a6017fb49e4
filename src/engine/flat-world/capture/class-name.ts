/**
 * The text by which a class names itself. Its real name is not asked: the bundler may change it, and the capture is read
 * by scripts that are built apart.
 */
export function classNameOf(object: object): string {
  const { className = 'Object' } = object.constructor as { className?: string };
  return className;
}
