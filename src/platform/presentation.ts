export interface ExtraDisplay {
  /** The built-in screen is 0. */
  id: number;
  name: string;
}

/** A second screen that the terminal itself drives. A machine without one lists none: its browser can open a window instead. */
export interface PresentationPlatform {
  displays(): Promise<ExtraDisplay[]>;
  /** Whether the till's page now stands on that screen, at this route. */
  show(display: number, route: string): Promise<boolean>;
  hide(display: number): Promise<void>;
  /** Hands a text to the page on the second screen. */
  transfer(text: string): Promise<boolean>;
}
