/** What an enemy tank may have to remark on. */
export type BanterEvent =
  'meet' | 'fire' | 'hurt' | 'ricochet' | 'engine' | 'turret' | 'ammo' | 'stuck' | 'miss' | 'idle';

/**
 * Kinds with lines of their own. They are not simply the tank classes: `worker` has none and
 * speaks from the general table, while `infected` is no class in the armour table. A new name here
 * needs an entry in BanterVariantLines before the code compiles, though that entry may be empty.
 */
export type BanterVariant = 'scout' | 'bunker' | 'infected';

/** Of several who could speak, the one with the most to tell does. */
export const BanterPriorities: Readonly<Record<BanterEvent, number>> = {
  engine: 5,
  turret: 5,
  ammo: 5,
  ricochet: 4,
  hurt: 3,
  fire: 2,
  stuck: 2,
  miss: 2,
  meet: 1,
  idle: 0,
};

/**
 * The general lines, with an entry for each event, which the type enforces. The variants' table is
 * partial, so a lookup there can give undefined and this one has to fill in: a scout has nothing
 * of its own for `engine`, but finds three lines here. The lists differ in length, three or four
 * lines, so a choice must go by the length of the list. The type doesn't forbid an empty list,
 * which would leave nothing to choose from.
 */
export const BanterLines: Readonly<Record<BanterEvent, readonly string[]>> = {
  meet: [
    'О, клиент! А запись есть?',
    'Стой, где красиво. Прицелюсь.',
    'Заблудился? Мы тоже.',
    'Наконец-то! Чай уже остыл.',
  ],
  fire: [
    'Лови. Сдачи не надо.',
    'Доставка! Распишись бронёй.',
    'Это был предупредительный. Наверное.',
    'Сувенир из наших краёв.',
  ],
  hurt: [
    'Эй! Я только вчера покрасился!',
    'Царапина. Размером с дверь.',
    'Кто пишет на моём борту?',
    'Запиши на счёт полка.',
  ],
  ricochet: [
    'Стучать надо вежливее.',
    'Не принимается. Следующий!',
    'Броня передаёт привет.',
    'Попробуй ещё раз. С разбегу.',
  ],
  engine: ['Мотор взял отгул.', 'Дальше — на педалях.', 'Дымит — значит, работает. Работал.'],
  turret: ['Башня думает. Долго думает.', 'Шея не ворочается.', 'Теперь воюю боком.'],
  ammo: ['Кто курил у снарядов?!', 'Что-то у нас жарко.', 'Склад закрыт на проветривание.'],
  stuck: ['Я не застрял. Я в засаде.', 'Дорога кончилась. Я — нет.', 'Подтолкнёшь? Потом довоюем.'],
  miss: ['Пристрелка! Так и задумано.', 'Это ветер. Точно ветер.', 'Снаряд передумал.'],
  idle: ['Может, по чаю — и по домам?', 'Скучно. Хоть чихни.', 'Кто помнит, из-за чего воюем?'],
};

/** What some kinds say instead. */
export const BanterVariantLines: Readonly<
  Record<BanterVariant, Readonly<Partial<Record<BanterEvent, readonly string[]>>>>
> = {
  scout: {
    meet: ['Догоняй! Ой, ты уже тут.', 'Тормоза — для взрослых.'],
    hurt: ['Ай! Я же лёгкий!'],
    stuck: ['Гусеницы едут, пейзаж стоит.'],
  },
  bunker: {
    meet: ['Я не танк. Я дом с пушкой.', 'Подъезжай ближе. Я не спешу.'],
    ricochet: ['Заявка на дырку отклонена.', 'Мои стены толще твоих планов.'],
    engine: ['Ничего. Я и так стоял.'],
  },
  infected: {
    meet: ['Апчхи! Теперь нас двое.', 'Не бойся. Это заразно.'],
    hurt: ['Ай! Только не в мембрану!'],
    engine: ['Митохондрия заглохла.'],
  },
};
