declare global {
  interface Window {
    // The views of the writing sheet
    /**
     * Shows the writing sheet and leaves the page view and the studios that cover the window; zen mode stays open. Takes
     * the focus unless `focus` is false; `end` puts the caret at the end of the text.
     */
    showTintenkateWritingView?(options?: { focus?: boolean; end?: boolean }): void;
    /**
     * Saves and leaves zen mode. Resolves false when the text could not be saved: zen mode stays open then, and the
     * caller must not go on. Any other answer means that zen mode is closed. Never rejects.
     */
    tintenkateCloseZenMode?(): Promise<false | undefined>;
    /** Shows in the view menu which view is open. */
    updateViewMenuPills?(view: 'writing' | 'pages'): void;

    /** Paragraph marks and the status line at the caret. */
    TintenkateWritingComfort?: WritingComfort;

    // Sounds. All but the typewriter are off at every start.
    toggleSingingBowl?(): void;
    toggleMeditationDrone?(): void;
    toggleRain?(): void;
    toggleFire?(): void;
    /** Chooses and keeps the typewriter that sounds with the keys. */
    setTypewriterSoundModel?(model: TypewriterSound): void;
  }
}

export interface WritingComfort {
  readonly marksVisible: boolean;
  /** Shows or hides the paragraph marks until the next start. */
  toggleMarks(): void;
  /** Brings the status line up to date with the next frame; cheap enough to call often. */
  refreshStatus(): void;
}

export type TypewriterSound = 'off' | 'olympia' | 'hermes' | 'wood';
