/*
 * Asks which client a file belongs to and saves it there with a single request. The client from
 * the CRM context is proposed first, and the search takes over when there is none or another is
 * wanted. Both ways end in the same mutation, which closes the drawer on success and shows its
 * error above the choice on failure, so somebody can try again.
 */
import { useMutation } from '@tanstack/react-query';
import { useState } from 'react';
import type { CrmClient } from '#shared/records/crm.ts';
import type { FileInfo } from '#shared/records/files.ts';
import panel from '#web/foundation/look/panel.module.css';
import { attemptsByName, sendOnce } from '#web/foundation/send-once.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Drawer } from '#web/foundation/ui/dialogs.tsx';
import { ErrorNotice } from '#web/foundation/ui/notice.tsx';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { CrmClientSearch } from '../customer/crm-client-search.tsx';
import { useCrmContext } from '../public/crm-client.tsx';
import { fileInCrm } from '../queries.ts';
import style from './filing.module.css';

type FileInCrmDrawerProps = { file: FileInfo; onClose: () => void };

/** Saves one file to a client's documents. */
export function FileInCrmDrawer({ file, onClose }: FileInCrmDrawerProps) {
  const { client } = useCrmContext();
  // Goes from false to true and not back: once the search is open, the proposal is not shown again
  // in this drawer.
  const [isSearching, setSearching] = useState(client === null);
  // Passed as an initialiser, so React calls it once and the result lasts as long as the drawer.
  // Called on each render instead, it would start over and a second try would not know of the
  // first.
  const [attemptsFor] = useState(attemptsByName);
  const toast = useToast();
  const saving = useMutation({
    // The attempt is looked up by client id, so pressing Save again for the same client goes on
    // under the same name, while another client gets a separate one.
    mutationFn: ({ id: clientId }: CrmClient) =>
      sendOnce(attemptsFor(clientId), { clientId }, (filing) => fileInCrm(file.id, filing)),
    // Belongs to the mutation and not to one call of it, so it also runs when the drawer was
    // closed while the request was underway; the toast still tells of the saved file.
    onSuccess: () => {
      toast(translate('Saved to Halvo CRM'));
      onClose();
    },
  });
  return (
    <Drawer
      open
      onClose={onClose}
      title={translate('File in Halvo CRM')}
      footer={
        <Button variant="secondary" onClick={onClose}>
          {translate('Cancel')}
        </Button>
      }
    >
      <div className={panel.column}>
        <ErrorNotice error={saving.error} />
        {client && !isSearching ? (
          <>
            <p className={style.words}>
              {translate('Save “{file}” to {client}’s documents in Halvo CRM?', {
                file: file.name,
                client: client.name,
              })}
            </p>
            <p className={style.choice}>
              <Button busy={saving.isPending} onClick={() => saving.mutate(client)}>
                {translate('Save')}
              </Button>
              <Button variant="ghost" disabled={saving.isPending} onClick={() => setSearching(true)}>
                {translate('Choose another client')}
              </Button>
            </p>
          </>
        ) : (
          <CrmClientSearch autoFocus busy={saving.isPending} onPick={saving.mutate} />
        )}
      </div>
    </Drawer>
  );
}
