import type { ReactNode } from 'react';

/** Makes the choices of one menu. Each closes it before it acts. */
export const menuItems =
  (close: () => void) =>
  (icon: ReactNode, label: string, action: () => void, isDanger = false): ReactNode => (
    <button
      type="button"
      role="menuitem"
      data-danger={isDanger || undefined}
      onClick={() => {
        close();
        action();
      }}
    >
      {icon}
      {label}
    </button>
  );
