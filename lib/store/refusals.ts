/** Tells the author once when the store begins to refuse something, and not again before a write has succeeded. */
export class RefusalNotice {
  #isTold = false;

  /** `what` names it in a sentence: "deine Figuren", "die Recherche". Without it the caller tells the author itself. */
  constructor(private readonly what?: string) {}

  /** Passes the outcome of a write on. */
  after(isStored: boolean): boolean {
    const isNews = !isStored && !this.#isTold;
    this.#isTold = !isStored;
    if (isNews && this.what) {
      const message =
        `Der Speicher hat die letzte Änderung nicht angenommen. Betroffen: ${this.what}. Was vorher gespeichert war, ist unverändert. ` +
        'Der Speicher-Doktor zeigt, was Platz braucht.';
      void globalThis.window?.customAlert?.('Nicht gespeichert', message, '⚠️', 'SPEICHER');
    }
    return isStored;
  }
}
