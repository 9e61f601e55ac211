export { readList, readObject, replyNumber, replyText, UnreadableReply } from './reply';
export { AiTool, type Ask, type ToolOutcome, type ToolRun } from './tool';

/** Questions to language models, for every room that has some, and the tools that live by the answers. */
declare global {
  interface Window {
    /**
     * Asks the model that the author chose for this kind of work and resolves with its answer, changing nothing in the
     * manuscript. Rejects with a message that can be shown; an answer may take minutes, so look afterwards whether it is
     * still wanted. Without a system prompt the model answers as an experienced editor and co-author.
     */
    callAiTask?(task: AiTask, prompt: string, systemPrompt?: string): Promise<string>;
    /** The same for a model of the caller's own choice. An empty provider means the local server, an empty model its usual one. */
    callAiModel?(provider: string, model: string, prompt: string, systemPrompt?: string): Promise<string>;
    /** Why the latest request was answered by the local fallback model; empty when it was not. Clear it before a request. */
    lastAiFallbackReason?: string;

    // What the menus open. Each shows its own dialog and reports failures there.
    /** Asks for three plot twists and offers them for the manuscript. */
    generatePlotTwists?(): Promise<void>;
    /** Draws the tension curve of the book as it is now. */
    openTensionCurve?(): void;
    /** Opens the chat that answers questions about the program. */
    openHelpChat?(): void;
  }
}

/** The kinds of work that the author can give to different models. A kind without a model of its own takes that of `chat`. */
export type AiTask = 'novel' | 'lektor' | 'codex' | 'continuity' | 'drama' | 'research' | 'ghostwriter' | 'chat';

/** Provider and model joined by the first colon: `gemini:gemini-4-duriziva`, `ollama:qwen3.5:9b`. */
export type AiRoute = string;

/** `tintenkate.aiRouting`, as JSON. Whoever writes it keeps the entries that he doesn't know. */
export type AiRoutingMap = Partial<Record<AiTask, AiRoute>>;
