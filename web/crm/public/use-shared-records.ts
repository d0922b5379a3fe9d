import { type DragEvent, useState } from 'react';
import type { CrmShare } from '#shared/records/crm.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import {
  crmShareDragType,
  parseCrmDrop,
  redeemCrmShare,
  requestCrmShare,
  type ShareResult,
  type ShareTarget,
  useCrmShareTarget,
} from '../host/shared-records.ts';

type Options = Pick<ShareTarget, 'conversationId' | 'takes'> & {
  /** The message box comes last until somebody writes in it. */
  waitForFocus?: boolean;
  onShare: (share: CrmShare) => void;
};

/** Takes records that a page of the CRM gives to a message box, by itself or by a drag. */
export function useSharedRecords({ onShare, ...target }: Options) {
  const toast = useToast();
  const [fetching, setFetching] = useState<readonly string[]>([]);
  const [isOver, setOver] = useState(false);

  async function take(title: string, asked: Promise<ShareResult>) {
    setFetching((titles) => [...titles, title]);
    const result = await asked;
    setFetching((titles) => titles.toSpliced(titles.indexOf(title), 1));
    if (result.ok) onShare(result.share);
    else toast(result.message, 'error');
  }
  const onFocus = useCrmShareTarget(
    ({ token, card }) => void take(card.title, redeemCrmShare(token)),
    target,
  );
  const isRecord = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(crmShareDragType);
  return {
    /** The titles of those that are on their way. */
    fetching,
    /** One is dragged over the message box. */
    isOver,
    /** For the form around it. */
    onForm: {
      onFocus,
      onDragOver: (event: DragEvent) => {
        if (!isRecord(event)) return;
        event.preventDefault();
        event.dataTransfer.dropEffect = 'copy';
        setOver(true);
      },
      onDragLeave: ({ currentTarget, relatedTarget }: DragEvent) => {
        if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setOver(false);
      },
      onDrop: (event: DragEvent) => {
        setOver(false);
        if (!isRecord(event)) return;
        event.preventDefault();
        const record = parseCrmDrop(event.dataTransfer.getData(crmShareDragType));
        if (record) void take(record.title, requestCrmShare(record.kind, record.id));
        else toast(translate('That could not be read. Drag it again from Halvo CRM.'), 'error');
      },
    },
  };
}
