/** The generator's three requests. Each ends in the preview; none changes the book. */
import { DROPPED } from '../answers';
import { bookEnd, type ChapterEnd, currentChapterEnd, textBefore } from '../chapter-end';
import { readNewText, type TextQuestion } from '../reply/prose';
import { AiTool } from '../tool';
import { previewText } from './chapter-text';
import { readWishes, settleIdea } from './form';
import { type InsertMode, mayDiscard, nextNumberInBook, showPreview } from './preview';
import { failProgress, finishProgress, startProgress } from './progress';
import { cliffhangerBrief, firstChapterBrief, nextChapterBrief } from './prompts';

interface Piece {
  title: string;
  /** The number that its heading gets; null for text without a heading. */
  number: number | null;
  mode: InsertMode;
  running: string;
  done: string;
}

const chapter = (number: number): Piece => ({
  title: `Kapitel ${number}`,
  number,
  mode: 'new_chapter',
  running: `Kapitel ${number} wird verfasst…`,
  done: `✓ Kapitel ${number} fertiggestellt!`,
});

const cliffhanger: Piece = {
  title: 'Cliffhanger-Vorschlag',
  number: null,
  mode: 'extend',
  running: 'Cliffhanger wird geschärft…',
  done: '✓ Cliffhanger bereit!',
};

const tool = new AiTool();
let isGenerating = false;

async function generate({ title, number, mode, running, done }: Piece, question: TextQuestion, end: ChapterEnd) {
  if (isGenerating) return;
  isGenerating = true;
  await tool.run({
    check: mayDiscard,
    wait: () => startProgress(running),
    ask: async ask => previewText(readNewText(await ask('novel', question.prompt, question.system), question), number),
    async show(text, cutOff) {
      if (!text) throw new Error('Die KI hat keinen Text geliefert. Bitte versuche es noch einmal.');
      if (!(await mayDiscard())) return finishProgress('Dein Text in der Vorschau ist geblieben.');
      showPreview(text, { title, mode, end, note: cutOff() });
      if (number) settleIdea();
      finishProgress(cutOff() || done);
    },
    fail: failProgress,
    drop: () => failProgress(DROPPED),
  });
  isGenerating = false;
}

/** Writes chapter 1 from the author's idea, or the next one when the book has a numbered chapter already. */
export async function generateChapter() {
  if (nextNumberInBook() > 1) return continueNextChapter();
  const wishes = readWishes();
  if (wishes.idea) return generate(chapter(1), firstChapterBrief(wishes), bookEnd());
  await window.customAlert?.('Eingabe fehlt', 'Bitte trage eine Romanidee für Kapitel 1 ein.', '💡', 'KAPITELGENERATOR');
}

export async function continueNextChapter() {
  const number = nextNumberInBook();
  const place = bookEnd();
  const end = textBefore(place, 3000);
  if (end) return generate(chapter(number), nextChapterBrief(number, end, readWishes()), place);
  const message = 'Bitte erstelle zuerst ein Start-Kapitel oder schreibe Text in dein Manuskript.';
  await window.customAlert?.('Kein Manuskript', message, '⚠️', 'KAPITELGENERATOR');
}

export async function generateCliffhanger() {
  const place = currentChapterEnd();
  const end = textBefore(place, 1500);
  if (end) return generate(cliffhanger, cliffhangerBrief(end), place);
  await window.customAlert?.('Kein Text', 'Bitte verfasse zuerst Text im Manuskript.', '⚠️', 'CLIFFHANGER');
}
