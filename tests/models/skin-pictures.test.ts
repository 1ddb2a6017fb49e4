/*
 * Paints rounds, tank coats and number decals on PaintedCanvas objects and judges the result by
 * how much of an area has a given colour. Most tests take the canvas out of a texture with
 * pictureOn, then let sharesOf read its pixels and count. The batch test is different: it swaps
 * the shared picture for a recording pen and compares what was laid there, and the shader's
 * uniforms, with each single tank's paint. The last test looks at geometry, to see where the
 * corners of a nose fall in the face picture.
 */
import { Color, type Mesh, type MeshStandardMaterial, SRGBColorSpace, type Texture } from 'three';
import { expect, test } from 'vitest';
import { ammoCycle } from '../../src/catalogues/ammunition';
import { enemySkinIds } from '../../src/catalogues/enemy-pattern';
import type { RoundSkinId } from '../../src/catalogues/ids';
import { RoundSkinTable } from '../../src/catalogues/round-skins';
import { SkinTable } from '../../src/catalogues/skins';
import { RoundModels } from '../../src/models/rounds/round-model';
import { TankPaint } from '../../src/models/tanks/tank-paint';
import { compileShader } from '../play/compiled-shaders';
import { PaintedCanvas } from '../play/painted-canvas';
import { expectPicture } from '../play/picture';

const makeCanvas = (width: number, height: number) => new PaintedCanvas(width, height, true) as never;
const rounds = new RoundModels(makeCanvas);
const paint = new TankPaint(makeCanvas);
const pictureOn = (texture: Texture | null | undefined) => texture?.image as PaintedCanvas;

/** Which part of a picture has a colour. */
async function sharesOf(picture: PaintedCanvas): Promise<(colour: string, box?: readonly number[]) => number> {
  // The picture is read once here, so the returned counter needs no await and can be called many
  // times inside find or Math.max.
  const colourAt = await picture.look();
  // A box is left, top, width and height in pixels, and without one the whole picture counts. The
  // answer is a share from 0 to 1, and only exact matches of the colour string are counted.
  return (colour, [left = 0, top = 0, width = picture.width, height = picture.height] = []) => {
    let found = 0;
    for (let pixel = 0; pixel < width * height; pixel++) {
      if (colourAt(left + (pixel % width), top + Math.floor(pixel / width)) === colour) found++;
    }
    return found / (width * height);
  };
}

/** As it looks from afar: ink, accent and white. */
const CAT = `
    ##    ##
    ##    ##
   ###    ###
     ##  ##
     ##  ##
   #        #
   ####xx####
   ####  ####
   #        #`;
const SHARK = `
    ###  ###
    ###  ###

    w######w
   #wwwwwwww#
   ##########
   ##########
    wwwwwwww
       ##`;
const DEMON = `
    x      x
    xx    xx
     x    x
    ###  ###
    ###  ###

    wxxxxxxw
   xwwwwwwwwx
   xxxxxxxxxx
   xxxxxxxxxx
    wwwwwwww
       xx`;

test.each<[RoundSkinId, string]>([
  ['factory', SHARK],
  ['porcelain', SHARK],
  ['graffiti', CAT],
  ['shark', SHARK],
  ['cat', CAT],
  ['oni', DEMON],
])('a round in "%s" has its face on either side, and its greeting and ornaments on the body', async (id, face) => {
  const { title, base, ink, accent } = RoundSkinTable[id];
  // The order matters: a square takes the letter of the first colour that covers enough of it, so
  // the two whites win over accent and ink.
  const letters = { '#fff7de': 'w', '#ffe4a0': 'w', [accent]: 'x', [ink]: '#' };
  const shareOn = await sharesOf(pictureOn(rounds.roundFaceTexture(id)));
  // The picture is read as 32 by 16 squares of 16 pixels a side, which is 512 by 256 pixels. A
  // square holds 256 pixels, so a share above 0.16 takes at least 41 of them; anything less stays
  // blank.
  const rows = Array.from({ length: 16 }, (_, row) =>
    Array.from({ length: 32 }, (_, column) => {
      const covers = ([colour]: string[]) => shareOn(colour!, [16 * column, 16 * row, 16, 16]) > 0.16;
      return Object.entries(letters).find(covers)?.[1] ?? ' ';
    }).join(''),
  );
  // Only line ends are trimmed, so the indent of a face counts. The pattern wants at least one
  // empty row above the face but leaves open how many; slice(1) drops the line break that each
  // drawing starts with.
  expect(
    rows
      .map((row) => row.slice(0, 16).trimEnd())
      .join('\n')
      .trimEnd(),
  ).toMatch(new RegExp(`^\\n+${face.slice(1)}$`));
  expect(rows.map((row) => row.slice(16))).toEqual(rows.map((row) => row.slice(0, 16)));

  const body = pictureOn(rounds.roundPaintTexture(id));
  const shareOfBody = await sharesOf(body);
  expect(body.words.filter((word) => word === title)).toHaveLength(2);
  // A strip 50 wide and 580 high, starting at 20, 220. Ink or accent must fill over a twentieth of
  // it, which is more than 1450 pixels.
  const besideTitle = [20, 220, 50, 580];
  expect(Math.max(shareOfBody(ink, besideTitle), shareOfBody(accent, besideTitle))).toBeGreaterThan(0.05);
  // One band behind the nose, one before the tail.
  expect([85, 930].map((top) => shareOfBody(accent, [0, top, 512, 10]))).toEqual([1, 1]);
  expect(shareOfBody(base)).toBeGreaterThan(0.4);
  await expectPicture(`skins/round-${id}`, await body.inLetters(8));
});

test.each(enemySkinIds)('the coat of a %s covers its tank, and looks the same in the garage', async (id) => {
  const [base] = SkinTable[id].colors;
  const painting = pictureOn(paint.fleetPaintMaterial(id).userData.fleetPaint.fleetPattern.value);
  await expectPicture(`skins/${id}`, await painting.inLetters(2));
  const coat = await sharesOf(painting);
  expect(coat(base)).toBeGreaterThan(0.15);
  // Upper, lower, left and right half. A pattern crowded into one half would leave the opposite
  // one almost wholly in the base colour and fail here.
  for (const half of [
    [0, 0, 128, 64],
    [0, 64, 128, 64],
    [0, 0, 64, 128],
    [64, 0, 64, 128],
  ]) {
    expect(coat(base, half)).toBeLessThan(0.93);
  }
  const swatch = await sharesOf(paint.patternCanvas(id, 64) as unknown as PaintedCanvas);
  // Shares can be compared although the swatch is asked for at 64 and the coat has another size;
  // counts of pixels could not.
  expect(Math.abs(swatch(base) - coat(base))).toBeLessThan(0.1);
});

/** What somebody would call a colour who has to describe a tank. */
function wordFor(colour: string): string {
  const { h, s, l } = new Color(colour).getHSL({ h: 0, s: 0, l: 0 }, SRGBColorSpace);
  // Lightness is asked first, because the hue of a very light or very dark colour says little
  // about how it looks.
  if (l > 0.75) return 'white';
  if (l < 0.3 && s < 0.25) return 'black';
  const hues = { red: 0.03, orange: 0.08, sand: 0.2, green: 0.45, blue: 0.7 };
  // Each number is the upper end of a hue, in rising order, so the first one above h wins: 0.05 is
  // past red and becomes orange. From 0.7 on nothing matches, and the circle of hues has come
  // round to red again.
  return Object.entries(hues).find(([, end]) => h < end)?.[0] ?? 'red';
}

test('plates, marks and tracks of the plain paints are as the garage describes them', () => {
  const plain = Object.entries(SkinTable).filter(([, { cosmetic }]) => cosmetic);
  expect(Object.fromEntries(plain.map(([id, { colors }]) => [id, colors.map(wordFor).join()]))).toEqual({
    army: 'green,sand,black',
    graphite: 'black,sand,black',
    desert: 'sand,white,sand',
    arctic: 'white,blue,blue',
    rescue: 'orange,white,black',
    racing: 'red,white,black',
    navy: 'blue,white,blue',
  });
});

test('in a batch every tank wears the paint that it has by itself', () => {
  /** The height at which each coat is laid into the one picture that a batch has for all, and its colour. */
  const laid: [bottom: number, coat: string][] = [];
  let bottom = 0;
  // Stands in for the 2D context of the batch picture and writes down what is laid instead of
  // drawing it. The sixth number of setTransform is the vertical shift, which is remembered for
  // the fills and patterns that follow.
  const pen = {
    fillStyle: '',
    setTransform: (...to: number[]) => (bottom = to[5]!),
    fillRect: () => laid.push([bottom, pen.fillStyle]),
    drawImage: (pattern: PaintedCanvas) => laid.push([bottom, `pattern of ${pattern.width}`]),
    getImageData: (_x: number, _y: number, width: number, height: number) => ({
      data: new Uint8Array(4 * width * height),
    }),
  };
  // Square canvases are really painted, as the patterns are; any other shape gets the pen. The
  // test therefore relies on the batch picture not being square.
  const tank = new TankPaint((width, height) =>
    width === height ? makeCanvas(width, height) : ({ getContext: () => pen } as never),
  );
  const { uniforms } = compileShader(tank.allSkins().material);
  const white = new Color(1, 1, 1);
  for (const [id, { colors, cosmetic }] of Object.entries(SkinTable)) {
    // The shader tells a tank's skin by its red: eight to a skin.
    const skin = Math.floor(tank.allSkins().tintFor(id, white).r / 8);
    const { fleetAccent, fleetTrim } = tank.fleetPaintMaterial(id).userData.fleetPaint;
    // The uniforms are flat lists with three numbers to a skin, so skin 2 owns places 6 to 8.
    const told = ['skinAccents', 'skinTrims'].map((name) => [...uniforms[name]!.value.slice(3 * skin, 3 * skin + 3)]);
    expect(told, id).toEqual(
      [fleetAccent, fleetTrim].map(({ value }) => value.toArray().map((share: number) => expect.closeTo(share))),
    );
    // Skin 0 is laid at 128, skin 1 at 256 and so on. A cosmetic paint lays its base colour alone;
    // the others put a pattern on top, and in that order.
    const coats = laid.filter(([at]) => at === 128 * (skin + 1)).map(([, coat]) => coat);
    expect(coats, id).toEqual(cosmetic ? [colors[0]] : [colors[0], 'pattern of 128']);
  }
});

test('a plain tank has its number on the turret, in the colour of its marks', async () => {
  const canvases = new TankPaint((width, height) => new PaintedCanvas(width, height, true) as never);
  const number = pictureOn(canvases.numberDecalMaterial('rescue').map);
  expect(number.words).toEqual(['112']);
  expect((await sharesOf(number))(SkinTable.rescue.colors[1])).toBeGreaterThan(0.1);
});

test.each(ammoCycle)('the faces of %s look out to its sides, their foreheads ahead', (ammo) => {
  const { spin } = rounds.buildRoundModel(ammo, 'cat').userData;
  const face = rounds.roundFaceTexture('cat');
  // The nose is found by the identity of its texture, so buildRoundModel and roundFaceTexture must
  // hand out the same object for a skin.
  const nose = spin.children.find((part) => ((part as Mesh).material as MeshStandardMaterial).map === face) as Mesh;
  const { position, uv } = nose.geometry.attributes;
  /** Of the corner that reaches farthest: its place in the picture, from the lower left. */
  const placeAt = (reach: (corner: number) => number): number[] => {
    let farthest = 0;
    // The small margin keeps the first of several equally far corners, so that rounding noise does
    // not choose between them.
    for (let corner = 1; corner < position!.count; corner++)
      if (reach(corner) > reach(farthest) + 1e-6) farthest = corner;
    return [uv!.getX(farthest), uv!.getY(farthest)].map((share) => Math.round(100 * share) / 100);
  };
  // Positive x is called left here. On a pointed nose the sides land at 0.25 and 0.75, the middles
  // of the two faces in the picture, and the tip at its upper edge.
  const [left, right, top, tip] = [
    placeAt((corner) => position!.getX(corner)),
    placeAt((corner) => -position!.getX(corner)),
    placeAt((corner) => position!.getY(corner)),
    placeAt((corner) => position!.getZ(corner)),
  ];
  // The flat nose of the slow one has a single face, which looks where it flies.
  if (ammo === 'petal')
    expect([left, right, top, tip]).toEqual([
      [0.47, 0.5],
      [0.03, 0.5],
      [0.25, 1],
      [0.25, 0.5],
    ]);
  else expect([left, right, tip[1]]).toEqual([[0.25, 0], [0.75, 0], 1]);
});
