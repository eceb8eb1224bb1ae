import './no-storage.worker';
import '../app/core/emulator/database/databases.worker';
