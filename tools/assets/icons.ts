import sharp from 'sharp';

/** Side by side: the tank's own paper and ink, and the one accent. */
const [night, dusk, cream, amber, ember, olive, shade] = [
  '#15191a',
  '#26302d',
  '#f1e9d2',
  '#ffb03a',
  '#ff6b35',
  '#7d8f62',
  '#4d5a43',
];

const wheel = (x: number): string =>
  `<circle cx="${x}" cy="352" r="29" fill="${shade}"/><circle cx="${x}" cy="352" r="11" fill="${cream}"/>`;

/** A tank that has just fired, all within the circle that launchers may cut the icon to. */
const drawing = `
  <circle cx="262" cy="214" r="118" fill="${amber}"/>
  <path d="M0 398h512v114H0z" fill="${dusk}"/>
  <path d="M444 138l-9 24 26 5-23 13 15 22-26-6-6 26-14-23-21 16 6-26-26-6 24-12-14-23 26 6 7-26 14 23z" fill="${ember}"/>
  <path d="M276 218l116-44 9 24-116 46z" fill="${cream}"/>
  <path d="M172 262l22-62 92-10 34 20 6 52z" fill="${olive}"/>
  <path d="M206 202v-24h48v20z" fill="${shade}"/>
  <path d="M196 186l-22-66" stroke="${cream}" stroke-width="6" stroke-linecap="round"/>
  <path d="M96 306l26-44h248l52 46-10 12H104z" fill="${olive}"/>
  <path d="M122 262h248l12 11H116z" fill="${cream}"/>
  <path d="M134 308h244a44 44 0 0 1 0 88H134a44 44 0 0 1 0-88z" fill="${night}" stroke="${cream}" stroke-width="7" stroke-dasharray="19 8"/>
  ${[138, 197, 256, 315, 374].map(wheel).join('')}
`;

const icon = (corner: number): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 512 512"><defs><clipPath id="c"><rect width="512" height="512" rx="${corner}"/></clipPath></defs><g clip-path="url(#c)"><path d="M0 0h512v512H0z" fill="${night}"/>${drawing}</g></svg>`;

const picture = (size: number, corner: number): Promise<Buffer> =>
  sharp(Buffer.from(icon(corner)), { density: 144 })
    .resize(size)
    .png({ compressionLevel: 9 })
    .toBuffer();

/** By file name. Systems that cut icons to their own shape get theirs with full corners. */
export const iconFiles: Record<string, () => Promise<string | Buffer>> = {
  'icon.svg': async () => icon(84).replaceAll(/\n\s*/g, ''),
  'icon-180.png': () => picture(180, 0),
  'icon-192.png': () => picture(192, 84),
  'icon-512.png': () => picture(512, 84),
  'icon-maskable-512.png': () => picture(512, 0),
};
