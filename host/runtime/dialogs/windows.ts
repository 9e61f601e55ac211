import path from 'node:path';
import type { DialogOptions } from '../../published';
import { run } from '../run';
import type { NativeDialogs } from './native-dialogs';

/**
 * The scripts are fixed; every text reaches them through the environment, so that none can become a command. The transparent owner keeps a
 * dialog in front of the studio. It is shown first, since Windows may hide the first window of a program that is started without a console.
 */
const begin = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; Add-Type -AssemblyName System.Windows.Forms; [Windows.Forms.Application]::EnableVisualStyles();
$owner = New-Object Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }; $owner.Show();`;
const fileDialog = `$dialog.Title = $env:TK_TITLE; $dialog.Filter = $env:TK_FILTER; $dialog.FileName = $env:TK_NAME; $dialog.InitialDirectory = $env:TK_FOLDER;
if ($dialog.ShowDialog($owner) -eq 'OK') { [Console]::Write($dialog.FileName) }`;
const scripts = {
  save: `${begin} $dialog = New-Object Windows.Forms.SaveFileDialog; ${fileDialog}`,
  open: `${begin} $dialog = New-Object Windows.Forms.OpenFileDialog; ${fileDialog}`,
  warn: `${begin} [Console]::Write([Windows.Forms.MessageBox]::Show($owner, $env:TK_TEXT, $env:TK_TITLE, 'YesNo', 'Warning', 'Button2'))`,
  offer: `${begin} [Console]::Write([Windows.Forms.MessageBox]::Show($owner, $env:TK_TEXT, $env:TK_TITLE, 'YesNo', 'Question', 'Button2'))`,
  tell: `${begin} [Console]::Write([Windows.Forms.MessageBox]::Show($owner, $env:TK_TEXT, $env:TK_TITLE, 'OK', 'Warning'))`,
};

async function script(name: keyof typeof scripts, env: Record<string, string>): Promise<string | null> {
  const { code, output } = await run('powershell.exe', ['-NoProfile', '-STA', '-Command', scripts[name]], env);
  return code === 0 ? output || null : null;
}

function fields({ title = '', defaultPath = '', filters = [] }: DialogOptions) {
  return {
    TK_TITLE: title,
    TK_NAME: path.basename(defaultPath),
    TK_FOLDER: path.isAbsolute(defaultPath) ? path.dirname(defaultPath) : '',
    TK_FILTER: filters
      .map(({ name, extensions }) => `${name.replaceAll('|', ' ')}|${extensions.map(e => `*.${e}`).join(';') || '*.*'}`)
      .join('|'),
  };
}

export const windows: NativeDialogs = {
  save: options => script('save', fields(options)),
  open: options => script('open', fields(options)),
  async warn({ title, message, detail, safe, risky, isOffer }) {
    // The system names the buttons itself, so the text says what they mean.
    const text = `${message}\n\n${detail}\n\nJa: ${risky}\nNein: ${safe}`;
    return (await script(isOffer ? 'offer' : 'warn', { TK_TITLE: title, TK_TEXT: text })) === 'Yes';
  },
  tell: ({ title, message, detail }) => script('tell', { TK_TITLE: title, TK_TEXT: `${message}\n\n${detail}` }),
};
