/** Keeps opened files open, whatever becomes of the message that they were opened from. */
import { createContext, type ReactNode, useContext, useState } from 'react';
import { FileViewer, type FileViewerProps } from './file-viewer.tsx';

type Viewed = Pick<FileViewerProps, 'files' | 'start'>;
type OpenFiles = (viewed: Viewed) => void;

const Context = createContext<OpenFiles | null>(null);

/**
 * Around messages. Theirs may be deleted, or a reply sent, while somebody looks at a file or draws on it: that must not
 * end under their hands.
 */
export function ViewerPlace({ children }: { children: ReactNode }) {
  const { open, viewer } = useOwnViewer();
  return (
    <Context value={open}>
      {children}
      {viewer}
    </Context>
  );
}

/** `viewer` is to be drawn; where there is a place around, it is there. */
export function useFileViewer(): { open: OpenFiles; viewer: ReactNode } {
  const open = useContext(Context);
  const own = useOwnViewer();
  return open ? { open, viewer: null } : own;
}

function useOwnViewer(): { open: OpenFiles; viewer: ReactNode } {
  const [viewed, open] = useState<Viewed | null>(null);
  return { open, viewer: viewed && <FileViewer {...viewed} onClose={() => open(null)} /> };
}
