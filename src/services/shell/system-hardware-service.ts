/** What the form of a receipt printer offers to choose from. */
export class SystemHardwareService {
  /** Lines fed after a receipt. */
  getBlankLineOptions(): string[] {
    return ['0', '1', '2', '3', '4', '5'];
  }

  getCopiesOptions(): string[] {
    return ['1', '2', '3'];
  }
}
