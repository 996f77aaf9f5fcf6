import { type RefObject, useEffect, useState } from 'react';
import { prefersReducedMotion, readCssTime } from '@/base/cssValues';
import { clamp } from '@/base/numbers';
import { serverNow } from '@/base/serverClock';

/** One throw: faces that change quickly, slow down onto the result, and a small pop. */
interface GameRun {
  result: number;
  frameMs: number;
  loopMs: number;
  loopFaces: readonly number[];
  decelMs: number;
  decelFaces: readonly number[];
  /** how long each of the last faces stays */
  decelSteps: readonly number[];
  popMs: number;
}

/** The transform of a die or hand at a moment of its throw. */
type GameMotion = (run: GameRun, elapsed: number) => string;

const DICE_LOOP_FACES = [3, 5, 1, 6, 2, 4, 3, 1, 5, 2];
const DICE_DECEL_FACES: Record<number, readonly number[]> = {
  1: [4, 6, 3, 1],
  2: [5, 3, 6, 2],
  3: [6, 2, 5, 3],
  4: [6, 1, 5, 4],
  5: [1, 4, 2, 5],
  6: [3, 1, 4, 6],
};
const RPS_LOOP_FACES = [0, 1, 2, 0, 1, 2, 0, 1, 2];
const RPS_DECEL_FACES: Record<number, readonly number[]> = { 0: [1, 2, 0], 1: [0, 2, 1], 2: [0, 1, 2] };

const timeOf = (name: string, fallback: number) => readCssTime(`--vrel-duration-${name}`, fallback) || fallback;

export const diceRun = (result: number): GameRun => ({
  result,
  frameMs: timeOf('content-frame', 100),
  loopMs: timeOf('game-loop-dice', 1000),
  loopFaces: DICE_LOOP_FACES,
  decelMs: timeOf('game-decel-dice', 700),
  decelFaces: DICE_DECEL_FACES[result] ?? [],
  decelSteps: [100, 150, 200, 250],
  popMs: timeOf('game-pop', 150),
});

export const rpsRun = (result: number): GameRun => ({
  result,
  frameMs: timeOf('content-frame', 100),
  loopMs: timeOf('game-loop-rps', 900),
  loopFaces: RPS_LOOP_FACES,
  decelMs: timeOf('game-decel-rps', 600),
  decelFaces: RPS_DECEL_FACES[result] ?? [],
  decelSteps: [150, 200, 250],
  popMs: timeOf('game-pop', 150),
});

export function gameFaceAt(run: GameRun, elapsed: number): number {
  const { result, frameMs, loopMs, loopFaces, decelFaces, decelSteps } = run;
  if (elapsed < loopMs) return loopFaces[Math.min(Math.floor(elapsed / frameMs), loopFaces.length - 1)] ?? result;
  let end = loopMs;
  for (const [index, step] of decelSteps.entries()) {
    end += step;
    if (elapsed < end) return decelFaces[index] ?? result;
  }
  return result;
}

const easeOutCubic = (t: number) => 1 - (1 - clamp(t, 0, 1)) ** 3;
/** Up and down again while `t` goes from 0 to 1. */
const swell = (t: number) => Math.sin(Math.PI * t);

const popOf = ({ loopMs, decelMs, popMs }: GameRun, elapsed: number) =>
  clamp((elapsed - loopMs - decelMs) / popMs, 0, 1);

/** Turns once quickly and once slowly. */
export const diceMotion: GameMotion = (run, elapsed) => {
  const { loopMs, decelMs } = run;
  const turn = (part: number, scale: number) => `rotate(${360 * part}deg) scale(${scale})`;
  if (elapsed < loopMs) return turn(elapsed / loopMs, 1 - 0.05 * swell(elapsed / loopMs));
  if (elapsed < loopMs + decelMs) return turn(easeOutCubic((elapsed - loopMs) / decelMs), 1);
  return turn(0, 1 + 0.06 * swell(popOf(run, elapsed)));
};

const SHAKE_MS = 300;
const SHAKE_PX = 8;

/** Shakes, ever less. */
export const handMotion: GameMotion = (run, elapsed) => {
  const { loopMs, decelMs } = run;
  const shake = (since: number, strength: number) =>
    `translateY(${-SHAKE_PX * strength * swell((since % SHAKE_MS) / SHAKE_MS)}px) scale(1)`;
  if (elapsed < loopMs) return shake(elapsed, 1);
  if (elapsed < loopMs + decelMs) return shake(elapsed - loopMs, 1 - (elapsed - loopMs) / decelMs);
  return `translateY(0px) scale(${1 + 0.08 * swell(popOf(run, elapsed))})`;
};

const FRESH_MS = 5000;
const played = new Set<string>();

/** True once for each message, and only while it is new. */
export function shouldAnimateGame(messageID: string, sendTime = 0, now = serverNow()): boolean {
  if (!messageID || now - sendTime >= FRESH_MS || played.has(messageID)) return false;
  played.add(messageID);
  return true;
}

/** Moves the box through one throw and gives the face to show. */
export function useGameAnimation(
  box: RefObject<HTMLElement | null>,
  { run, motion, animate }: { run: GameRun; motion: GameMotion; animate: boolean },
): number {
  const [isMoving] = useState(() => animate && !prefersReducedMotion());
  const [face, setFace] = useState(() => (isMoving ? gameFaceAt(run, 0) : run.result));
  useEffect(() => {
    if (!isMoving) return;
    const total = run.loopMs + run.decelMs + run.popMs;
    const start = performance.now();
    let frame = requestAnimationFrame(function step(now) {
      const elapsed = clamp(now - start, 0, total);
      box.current?.style.setProperty('--vq-game-t', motion(run, elapsed));
      setFace(gameFaceAt(run, elapsed));
      if (elapsed < total) frame = requestAnimationFrame(step);
    });
    return () => cancelAnimationFrame(frame);
  }, [box, run, motion, isMoving]);
  return isMoving ? face : run.result;
}
