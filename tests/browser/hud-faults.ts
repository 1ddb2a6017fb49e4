/** Runs in the browser: what lies over something else on the battle's page, and what leaves the screen. */
export function findHudFaults(): string[] {
  for (const animation of document.getAnimations()) animation.finish();
  /** Everything that can be read or pressed, and the crosshair. */
  const things = [
    '#hud .panel',
    '#hud button:not(#event-actions *, #contract-panel *)',
    '#chart',
    '#hud-left-tools span',
    '#feed > *',
    '#fps',
    '#cross',
    '#big',
    '#warn',
    '#joystick',
    '#touch-controls button',
    '.touch-charge',
    '#aim-tip',
    '#airlift-controls',
    '#cell-portal',
    '#recover',
    '#replay-panel',
  ];
  const boxOf = (element: Element) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    // The oldest news are cut off where it gets tight.
    const frame = element.closest('#feed')?.getBoundingClientRect();
    return { left, right, top: Math.max(top, frame?.top ?? top), bottom: Math.min(bottom, frame?.bottom ?? bottom) };
  };
  const seen = [...document.querySelectorAll<HTMLElement>(things.join())]
    .filter((element) => element.innerHTML !== '')
    .filter((element) => element.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
    .map((element) => ({ element, name: element.id || element.className, box: boxOf(element) }))
    .filter(({ box }) => box.right > box.left && box.bottom > box.top);
  const faults: string[] = [];
  seen.forEach(({ element, name, box }, index) => {
    const { left, right, top, bottom } = box;
    if (left < 0 || top < 0 || right > innerWidth || bottom > innerHeight) faults.push(`${name} leaves the screen`);
    const spills = element.scrollWidth > element.clientWidth + 1;
    if (spills && getComputedStyle(element).textOverflow !== 'ellipsis') faults.push(`${name} is too narrow`);
    for (const other of seen.slice(index + 1)) {
      if (element.contains(other.element) || other.element.contains(element)) continue;
      const across = Math.min(right, other.box.right) - Math.max(left, other.box.left);
      const down = Math.min(bottom, other.box.bottom) - Math.max(top, other.box.top);
      if (across > 1 && down > 1) faults.push(`${name} over ${other.name}`);
    }
  });
  // Signs of the world may stand anywhere, as long as they can be read.
  for (const sign of document.querySelectorAll('.guide-marker > *, .enemy-comic-bubble')) {
    const { left, right } = sign.getBoundingClientRect();
    if (left < 0 || right > innerWidth) faults.push(`${sign.textContent} leaves the screen`);
  }
  return faults;
}
