/** How much room the board has on the screen, in pixels. Before it is there, that is the window. */
export function stageSize(): { width: number; height: number } {
  const stage = document.querySelector('.board-stage');
  return { width: stage?.clientWidth ?? innerWidth, height: stage?.clientHeight ?? innerHeight };
}

/** The tools lie over so much of it, at its lower end. */
export const TOOLS_HEIGHT = 170;
