const narrow = /[.,/ ]/;
const wide = /[\u2E80-\uFFFF]/;

/** About how wide a text is, in its own size: rather too much than too little. */
const widthOf = (text: string): number => [...text].reduce((sum, character) => sum + (narrow.test(character) ? 0.38 : wide.test(character) ? 1 : 0.68), 0);

/** Tells its style sheet how wide it is, so that it stays on one line in a column of any width. */
export const FittedText = ({ text, className }: { text: string; className?: string }) => (
  <span className={className} style={{ '--ems': widthOf(text).toFixed(2) } as object}>
    {text}
  </span>
);
