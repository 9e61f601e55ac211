export { AnswerBox } from './answer-box';
export { cutOffLine, insertAnswer } from './answers';
export {
  countRuns,
  type PromptExcerpt,
  truncationNoteFor,
  wholeCharacterEnd,
} from './excerpt';
export { type Consultation, Job, type JobResult, type JobSteps, type JobView } from './job';
export { endOfText, manuscriptEnd, quoted } from './manuscript-text';
export { askedPassage, bookPassage, chapterPassage, openPassage, type Passage, passageOf, readNote, selectedPassage } from './passage';
export { callAi } from './patience';
export { readList, readObject, replyText, UnreadableReply } from './reply/data';
export { withoutEmphasis, withoutMarks } from './reply/marks';
export { readNewText } from './reply/prose';
export { Sent } from './reply/sent';
export { readWords } from './reply/words';
export { AiTool, type Ask, type CutOff, type ToolOutcome, type ToolRun } from './tool';

/** Questions to language models, for every room that has some, and the tools that live by the answers. */
declare global {
  interface Window {
    /**
     * Asks the model that the author chose for this kind of work and resolves with its answer, changing nothing in the
     * manuscript. Rejects with a message that can be shown; an answer may take minutes, so look afterwards whether it is
     * still wanted. Without a system prompt the model answers as an experienced editor and co-author.
     */
    callAiTask?(task: AiTask, prompt: string, systemPrompt?: string, request?: AiRequest): Promise<string>;
    /**
     * The same for a model of the caller's own choice. An empty provider means the local server, an empty model its usual one. An answer
     * that breaks off says so at its end, unless the caller listens for it.
     */
    callAiModel?(provider: string, model: string, prompt: string, systemPrompt?: string, request?: AiRequest): Promise<string>;
    /** Why the latest request was answered by the local fallback model; empty when it was not. Clear it before a request. */
    lastAiFallbackReason?: string;
    /** The model that a task would ask now. */
    aiChoiceFor?(task: AiTask): AiChoice;
    /** Looks whether a request on this route could succeed now. Sends no text and never rejects; a local server gets 2.5 seconds. */
    aiReadiness?(route: AiRoute): Promise<AiReadiness>;

    // What the menus open. Each shows its own dialog and reports failures there.
    /** Asks for three plot twists and offers them for the manuscript. */
    generatePlotTwists?(): Promise<void>;
    /** Shows the model of a tension curve, with the book's pages and words as they are now. */
    openTensionCurve?(): void;
    /** Opens the chat that answers questions about the program. */
    openHelpChat?(): void;
  }

  interface WindowEventMap {
    /** The routes, the relay's models or the local server have changed. Whoever shows a model or its readiness asks anew. */
    'tintenkate:ai-changed': Event;
  }
}

/** What a request for an answer may also say. */
export interface AiRequest {
  /** Takes the request back: it rejects at once, and a local model is free for the next. */
  signal?: AbortSignal;
  /** The model found no end or broke off; the request resolves with what had come until then. `note` tells the author so. */
  onCutOff?(note: string): void;
}

/** The kinds of work that the author can give to different models. A kind without a model of its own takes that of `chat`. */
export type AiTask = 'novel' | 'lektor' | 'codex' | 'continuity' | 'drama' | 'research' | 'ghostwriter' | 'chat';

/** Provider and model joined by the first colon: `gemini:gemini-4-duriziva`, `ollama:qwen3.5:9b`. */
export type AiRoute = string;

/** `tintenkate.aiRouting`, as JSON. Whoever writes it keeps the entries that he doesn't know. */
export type AiRoutingMap = Partial<Record<AiTask, AiRoute>>;

/** A route, taken apart for a badge. */
export interface AiChoice {
  route: AiRoute;
  provider: string;
  /** Empty when the route names only the provider. */
  model: string;
  /** Whether the text stays on this machine, or there is no model that could get it; for the attribute `data-place`. */
  place: 'local' | 'online' | 'none';
  /** "OLLAMA: qwen3.5:9b" */
  label: string;
}

/** `cause` tells a badge what to say in a word; `reason` is the sentence for the author, with the next step. */
export type AiReadiness =
  { isReady: true } | { isReady: false; cause: 'no server' | 'no model' | 'no relay' | 'no budget' | 'unsupported'; reason: string };
