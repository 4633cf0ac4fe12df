import type { TextKey } from '../../l10n/text-keys';

/** Whoever works here may not do it; `right` is what they lack, as they are told. */
export class NotAllowed extends Error {
  override name = 'NotAllowed';
  constructor(readonly right: TextKey) {
    super(right);
  }
}
