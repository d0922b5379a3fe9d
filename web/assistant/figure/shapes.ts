/** Outlines that several pieces share, around their middle. All drawings have 200 by 200 units. */

export const heart = (x: number, y: number, size: number): string => {
  const half = size / 2;
  return `M${x} ${y + half}C${x - size * 1.1} ${y - half * 0.2} ${x - half * 0.9} ${y - size * 0.95} ${x} ${y - half * 0.45}C${x + half * 0.9} ${y - size * 0.95} ${x + size * 1.1} ${y - half * 0.2} ${x} ${y + half}Z`;
};

/** Five points. */
export const star = (x: number, y: number, radius: number): string => {
  const corners = Array.from({ length: 10 }, (_, corner) => {
    const distance = corner % 2 === 0 ? radius : radius * 0.52;
    const angle = (corner * Math.PI) / 5 - Math.PI / 2;
    return `${(x + distance * Math.cos(angle)).toFixed(1)} ${(y + distance * Math.sin(angle)).toFixed(1)}`;
  });
  return `M${corners.join('L')}Z`;
};

/** Four points that run out thin. */
export const sparkle = (x: number, y: number, radius: number): string =>
  `M${x} ${y - radius}Q${x} ${y} ${x + radius} ${y}Q${x} ${y} ${x} ${y + radius}Q${x} ${y} ${x - radius} ${y}Q${x} ${y} ${x} ${y - radius}Z`;
