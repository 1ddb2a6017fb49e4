import type { AmmoId, RoundSkinId, SkinId, TankClassId } from '../catalogues/ids';
import { RoundShapeTable, RoundSkinTable } from '../catalogues/round-skins';
import { type RoundSpec, roundSpec } from '../catalogues/round-spec';
import { SkinTable } from '../catalogues/skins';
import { tankSpec } from '../catalogues/tank-spec';

/** The garage's words about a choice; `round` is the round whose numbers are shown. */
export function garageTexts(
  { model, skin, roundSkin }: { model: TankClassId; skin: SkinId; roundSkin: RoundSkinId },
  round: AmmoId,
  previewAmmo: AmmoId,
): { specification: string; habit: string; roundNote: string } {
  const tank = tankSpec(model, skin);
  const shot = roundSpec(round, model, 0.75, skin);
  const paint = SkinTable[skin];
  const traits = `Поворот ×${tank.turn.toFixed(2)} · разброс ×${tank.spread.toFixed(2)} · проходимость ×${tank.mud.toFixed(2)}`;
  return {
    specification:
      `Корпус ${tank.hp} · ${tank.mass / 1000} т · ${tank.speed.toFixed(1)} м/с. ` +
      `${shot.name}: ${Math.round(shot.velocity)} м/с · ${effect(shot, model)} · перезарядка ${shot.reload.toFixed(1)} с.`,
    habit:
      `${tank.note} Все типы снарядов доступны; сила выстрела зависит от шасси. ${paint.note}` +
      (paint.cosmetic ? ' Характеристики базовой модели.' : ` ${traits}. Меньше разброс — точнее выстрел.`),
    roundNote: `${RoundSkinTable[roundSkin].note} ${RoundShapeTable[previewAmmo].note}. Все окрасы бесплатны; меняют только внешний вид.`,
  };
}

function effect(shot: RoundSpec, model: string): string {
  if (shot.kinetic) return `320 кг · взрыв ${Math.round(shot.damage)} · радиус ${shot.radius} м`;
  if (shot.cluster) return `7 × ${Math.round(roundSpec('clusterlet', model).damage)}`;
  return `урон ${Math.round(shot.damage)}`;
}
