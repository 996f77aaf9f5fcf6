/*
 * Draws a message that holds a throw of a die or a hand of rock, paper, scissors. `gameOf` reads
 * the value and forces it into the game's range, so the views can rely on it. Each view makes a
 * run from the value, and `useGameAnimation` tells which face to draw at the moment; the
 * accessible label names the final value from the start.
 */
import { useMemo, useRef, useState } from 'react';
import { clamp } from '@/base/numbers';
import { tMobile } from '@/i18n/i18n';
import type { ImMessage } from '@/im/types';
import { customPayloadData, customPayloadOf, customTypeOf } from '@/messages/customPayload';
import { CUSTOM_MESSAGE_TYPE } from '@/messages/customTypes';
import { DiceArt } from '@/ui/DiceArt';
import { type Hand, HandArt } from '@/ui/HandArt';
import './gameBubble.css';
import { diceMotion, diceRun, handMotion, rpsRun, shouldAnimateGame, useGameAnimation } from './gameAnimation';

type Game = { game: 'dice' | 'rps'; value: number };

/** What was thrown; a value that makes no sense becomes the nearest one that does. */
export function gameOf(message: ImMessage): Game | undefined {
  const type = customTypeOf(message);
  const isDice = type === CUSTOM_MESSAGE_TYPE.Dice;
  if (!isDice && type !== CUSTOM_MESSAGE_TYPE.Rps) return undefined;
  // The inner data goes first, then the payload itself. `??` passes over null and undefined only,
  // so a 0, which is rock, is kept.
  const value = customPayloadData(message).value ?? customPayloadOf(message).value;
  const [least, most] = isDice ? [1, 6] : [0, 2];
  // For a die, "7.4" is rounded to 7 and clamped to 6. Text that is no number gives NaN, which
  // `clamp` is not asked to handle: it becomes the lowest value, as do infinity and values of
  // other types.
  const thrown = typeof value === 'number' || typeof value === 'string' ? Math.round(Number(value)) : least;
  const known = Number.isFinite(thrown) ? clamp(thrown, least, most) : least;
  return { game: isDice ? 'dice' : 'rps', value: known };
}

/**
 * The order is the code of the message: 0 rock, 1 paper, 2 scissors. Moving an entry would change
 * what old messages show.
 */
const HANDS: readonly { hand: Hand; labelKey: string }[] = [
  { hand: 'rock', labelKey: 'finance.rpsRock' },
  { hand: 'paper', labelKey: 'finance.rpsPaper' },
  { hand: 'scissors', labelKey: 'finance.rpsScissors' },
];

interface GameViewProps {
  value: number;
  animate: boolean;
}

function DiceView({ value, animate }: GameViewProps) {
  const box = useRef<HTMLDivElement>(null);
  // Built again only for another value, so that a mere re-render hands the hook the same run.
  const run = useMemo(() => diceRun(value), [value]);
  const face = useGameAnimation(box, { run, motion: diceMotion, animate });
  return (
    <div
      ref={box}
      className="vq-game"
      role="img"
      aria-label={tMobile('finance.diceA11y', { v1: value })}
      data-game="dice"
      data-value={value}
    >
      <DiceArt value={face} />
    </div>
  );
}

function HandView({ value, animate }: GameViewProps) {
  const box = useRef<HTMLDivElement>(null);
  const run = useMemo(() => rpsRun(value), [value]);
  const face = useGameAnimation(box, { run, motion: handMotion, animate });
  // Taken from `value` and not from `face`, which may differ while the hand is moving.
  const label = tMobile(HANDS[value]?.labelKey ?? '');
  return (
    <div
      ref={box}
      className="vq-game"
      role="img"
      aria-label={tMobile('finance.rpsA11y', { v1: label })}
      data-game="rps"
      data-value={value}
    >
      <HandArt hand={HANDS[face]?.hand ?? 'rock'} />
    </div>
  );
}

/** A die or a hand. A message that has just come is thrown before one's eyes, once. */
export function GameBubble({ message }: { message: ImMessage }) {
  // Decided at the first render and kept, so that later renders of the same bubble can't start or
  // stop the throw.
  const [animate] = useState(() => shouldAnimateGame(message.clientMsgID, message.sendTime));
  const thrown = gameOf(message);
  if (!thrown) return null;
  const View = thrown.game === 'dice' ? DiceView : HandView;
  return <View value={thrown.value} animate={animate} />;
}
