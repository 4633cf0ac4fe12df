/*
 * Asks for a last confirmation before an import and answers with the one choice it offers. It
 * counts the rows it is given, tells how many of them have errors, and resolves with a Choice on
 * confirming or undefined on cancelling.
 */
import { Checkbox } from '@mantine/core';
import { useState } from 'react';
import { S } from '../../../l10n/localization-service';
import type { ImportMemberRow } from '../../../services/members/import/check-rows';
import { TouchButton } from '../../kit/touch-button';
import { DialogFrame } from '../../shell/layers/dialog-frame';
import { ask, type DialogProps } from '../../shell/layers/navigator';

interface Choice {
  /**
   * True when members that exist already are to be changed by the file.
   */
  updatesKnown: boolean;
}

/** Before many members are brought in: whether those that are there already are changed too. */
export const askToImport = (rows: readonly ImportMemberRow[]): Promise<Choice | undefined> => ask(ImportQuestion, { rows });

function ImportQuestion({ rows, close }: { rows: readonly ImportMemberRow[] } & DialogProps<Choice>) {
  // Starts unticked, so confirming at once leaves known members as they are.
  const [updatesKnown, setUpdatesKnown] = useState(false);
  const faulty = rows.filter(({ errors }) => errors.length).length;
  // An unticked box still answers with an object, { updatesKnown: false }. The caller can
  // therefore take undefined alone for a cancel.
  const confirm = (): void => close({ updatesKnown });
  const actions = (
    <>
      <TouchButton onClick={() => close()}>{S('common.cancel')}</TouchButton>
      <TouchButton kind="primary" onClick={confirm}>
        {S('member_management.import_start')}
      </TouchButton>
    </>
  );
  return (
    <DialogFrame title={S('member_management.import_confirm_title')} actions={actions} onConfirm={confirm} enterAfter={300}>
      <p>{S('member_management.import_confirm_msg', { count: rows.length })}</p>
      {faulty > 0 && <p style={{ color: 'var(--danger)' }}>{S('member_management.import_error_skip', { count: faulty })}</p>}
      <Checkbox size="md" label={S('member_management.import_update_existing')} checked={updatesKnown} onChange={({ target }) => setUpdatesKnown(target.checked)} />
    </DialogFrame>
  );
}
