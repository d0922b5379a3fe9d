/** Moves a scene behind the breaths. */
import type { BreathingScene } from '../breathing.ts';
import { type Paper, type Particle, type Scene, scenes, within } from './scenes.ts';

const FRAME_MS = 1000 / 60;
/** Frames come a little early and a little late. */
const EARLY_MS = 4;
const LEAF_COLOURS = ['#d9822b', '#c4532d', '#e8b04a', '#9c4a25'];

/** `isStill`: one picture, and another one only when the window has another size. Answers what ends it. */
export function drawBreathingScene(
  canvas: HTMLCanvasElement,
  name: BreathingScene,
  isStill: boolean,
): () => void {
  const context = canvas.getContext('2d');
  if (!context) return () => {};
  const scene = scenes[name];
  // What stands still is painted once. Painting all of a large screen in each frame is too much without a graphics card.
  const ground = document.createElement('canvas');
  const began = performance.now();
  let paper: Paper = { context, w: 1, h: 1, clear: () => {} };
  let particles: Particle[] = [];
  let due = 0;
  let asked = 0;

  const draw = () => scene.draw(paper, particles, { seconds: (performance.now() - began) / 1000, isStill });
  // Things move by so much a frame: on a quick screen they would rain twice as fast.
  const drawInTime = (time: number) => {
    asked = requestAnimationFrame(drawInTime);
    if (time < due - EARLY_MS) return;
    due = Math.max(due + FRAME_MS, time);
    draw();
  };
  const measure = () => {
    const size = windowSize();
    const ratio = window.devicePixelRatio || 1;
    const painter = ground.getContext('2d');
    for (const one of [context, painter]) if (one) fit(one, size, ratio);
    // In whole pixels of the screen, or its edges would blur.
    const clear = (x: number, y: number, width: number, height: number) => {
      const [left, top] = [Math.max(0, Math.floor(x * ratio)), Math.max(0, Math.floor(y * ratio))];
      const wide = Math.min(ground.width, Math.ceil((x + width) * ratio)) - left;
      const high = Math.min(ground.height, Math.ceil((y + height) * ratio)) - top;
      if (wide <= 0 || high <= 0) return;
      const place = [left / ratio, top / ratio, wide / ratio, high / ratio] as const;
      context.drawImage(ground, left, top, wide, high, ...place);
    };
    paper = { context, ...size, clear };
    if (painter) scene.paintGround({ ...paper, context: painter });
    clear(0, 0, size.w, size.h);
    particles = seed(scene, paper);
    if (isStill) draw();
  };

  measure();
  addEventListener('resize', measure);
  if (!isStill) asked = requestAnimationFrame(drawInTime);
  return () => {
    removeEventListener('resize', measure);
    cancelAnimationFrame(asked);
  };
}

function windowSize(): { w: number; h: number } {
  const { width, height } = window.visualViewport ?? { width: innerWidth, height: innerHeight };
  return { w: Math.max(1, Math.round(width)), h: Math.max(1, Math.round(Math.max(height, innerHeight))) };
}

/** As many pixels as the screen has there, and drawn on in the window's own units. */
function fit(context: CanvasRenderingContext2D, { w, h }: { w: number; h: number }, ratio: number): void {
  context.canvas.width = Math.round(w * ratio);
  context.canvas.height = Math.round(h * ratio);
  context.scale(ratio, ratio);
  context.imageSmoothingEnabled = false;
}

const seed = (scene: Scene, paper: Paper): Particle[] =>
  Array.from({ length: scene.count }, (_, index) => ({
    x: within(0, paper.w),
    y: within(0, paper.h),
    s: within(0.5, 1.4),
    r: within(0, 6.28),
    v: within(0.4, 1),
    colour: LEAF_COLOURS[index % LEAF_COLOURS.length] ?? '',
    ...scene.seed?.(paper, index),
  }));
