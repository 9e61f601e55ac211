console.error('Das Fenster der Tintenkate ist noch nicht gebaut.');
process.exitCode = 1;
